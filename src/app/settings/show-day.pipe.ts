import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type DateLike, showDate } from '../core/language/dates';
import { isolateDirection } from '../core/language/language';
import { Store } from './store.service';

/** Shows a day as it is in the store's time zone, so that everybody sees the same one. */
@Pipe({ name: 'showDay', pure: false })
export class ShowDayPipe implements PipeTransform {
  private readonly store = inject(Store);

  transform(day: DateLike | null | undefined): string {
    return isolateDirection(showDate(this.store.toLocalDate(day)));
  }
}
