import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type Moment, showDate } from '../core/language/dates';
import { isolated } from '../core/language/language';
import { Shop } from './shop.service';

/** A day on which the shop does something: the same one for everybody, wherever their phones are. */
@Pipe({ name: 'showDay', pure: false })
export class ShowDayPipe implements PipeTransform {
  private readonly shop = inject(Shop);

  transform(day: Moment | null | undefined): string {
    return isolated(showDate(this.shop.dayOf(day)));
  }
}
