import { Pipe, type PipeTransform } from '@angular/core';
import { type DateForm, type Moment, showDate } from '../dates';
import { isolated } from '../language';

/** A moment, a stored timestamp included, as a date or time. */
@Pipe({ name: 'showDate', pure: false })
export class ShowDatePipe implements PipeTransform {
  transform(moment: Moment | null | undefined, form?: DateForm): string {
    return isolated(showDate(moment, form));
  }
}
