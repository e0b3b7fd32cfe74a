import { Pipe, type PipeTransform } from '@angular/core';
import { translateDate } from '../translated-dates';
import { isolateDirection } from '../language';

/** Shows a date or time that a record has as an English text, such as "08:30 PM" or "Friday", in the app's language. */
@Pipe({ name: 'writtenDate', pure: false })
export class WrittenDatePipe implements PipeTransform {
  transform(written: string | number | null | undefined): string {
    return isolateDirection(translateDate(String(written ?? '')));
  }
}
