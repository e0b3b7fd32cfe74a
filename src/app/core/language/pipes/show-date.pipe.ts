import { Pipe, type PipeTransform } from '@angular/core';
import { type ShownForm, type Moment, showDate } from '../dates';
import { isolated } from '../language';

/** A moment, a stored timestamp included, as a date or time. */
@Pipe({ name: 'showDate', pure: false })
export class ShowDatePipe implements PipeTransform {
  transform(moment: Moment | null | undefined, form?: ShownForm): string {
    return isolated(showDate(moment, form));
  }
}
