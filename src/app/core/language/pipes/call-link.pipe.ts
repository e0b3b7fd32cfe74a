import { Pipe, type PipeTransform } from '@angular/core';
import { callLink } from '../../platform/browser';

/** Returns the link that calls a phone number, for `href`. */
@Pipe({ name: 'callLink' })
export class CallLinkPipe implements PipeTransform {
  readonly transform = callLink;
}
