import { Pipe, type PipeTransform } from '@angular/core';
import { translateDate } from '../translated-dates';
import { isolateDirection } from '../language';

/** A date or time that a record holds as an English text, in the app's language: "08:30 PM", "Friday". */
@Pipe({ name: 'writtenDate', pure: false })
export class WrittenDatePipe implements PipeTransform {
  transform(written: string | number | null | undefined): string {
    return isolateDirection(translateDate(String(written ?? '')));
  }
}
