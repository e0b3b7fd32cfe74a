import { Pipe, type PipeTransform } from '@angular/core';
import { type DateLike, type DisplayFormat, showDate } from '../dates';
import { isolateDirection } from '../language';

/** Shows a moment, such as a stored timestamp, as a date or time. */
@Pipe({ name: 'showDate', pure: false })
export class ShowDatePipe implements PipeTransform {
  transform(moment: DateLike | null | undefined, format?: DisplayFormat): string {
    return isolateDirection(showDate(moment, format));
  }
}
