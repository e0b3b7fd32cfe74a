import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type Moment, showDate } from '../core/language/dates';
import { isolateDirection } from '../core/language/language';
import { Store } from './store.service';

/** A day on which the shop does something: the same one for everybody, wherever their phones are. */
@Pipe({ name: 'showDay', pure: false })
export class ShowDayPipe implements PipeTransform {
  private readonly shop = inject(Store);

  transform(day: Moment | null | undefined): string {
    return isolateDirection(showDate(this.shop.dayOf(day)));
  }
}
