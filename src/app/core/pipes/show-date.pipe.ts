import { Pipe, type PipeTransform } from '@angular/core';
import { type DateForm, type Moment, showDate } from '../dates';

/** A moment, a stored timestamp included, as a date or time. */
@Pipe({ name: 'showDate' })
export class ShowDatePipe implements PipeTransform {
  transform(moment: Moment | null | undefined, form?: DateForm): string {
    const text = showDate(moment, form);
    // Between letters that run from right to left, its parts would change their places.
    return text && document.dir === 'rtl' ? `\u2066${text}\u2069` : text;
  }
}
