import { Pipe, type PipeTransform } from '@angular/core';
import { createPhoneLink } from '../../platform/browser';

/** Returns the link that calls a phone number, for `href`. */
@Pipe({ name: 'phoneLink' })
export class PhoneLinkPipe implements PipeTransform {
  readonly transform = createPhoneLink;
}
