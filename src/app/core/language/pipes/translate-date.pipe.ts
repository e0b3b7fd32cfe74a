import { Pipe, type PipeTransform } from '@angular/core';
import { translateDate } from '../translated-dates';
import { isolateDirection } from '../language';

/** Shows a date or time that a record has as an English text, such as "08:30 PM" or "Friday", in the app's language. */
@Pipe({ name: 'translateDate', pure: false })
export class TranslateDatePipe implements PipeTransform {
  transform(text: string | number | null | undefined): string {
    return isolateDirection(translateDate(String(text ?? '')));
  }
}
