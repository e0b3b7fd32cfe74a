import { Pipe, type PipeTransform, type Signal, computed, inject } from '@angular/core';
import { type TimeUnit, formatTimeAgo } from '../translated-dates';
import { type DateLike, toDate } from '../dates';
import { LabelService } from '../label.service';
import { isolateDirection } from '../language';
import { MinuteClock } from '../../minute-clock';

const units: [name: TimeUnit, seconds: number][] = [
  ['year', 31_536_000],
  ['month', 2_592_000],
  ['week', 604_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
];

/** Shows how long ago a moment was, as in "3 days ago". Other values stay as they are. */
@Pipe({ name: 'dateAgo', pure: false })
export class DateAgoPipe implements PipeTransform {
  private readonly clock = inject(MinuteClock);
  private readonly labels = inject(LabelService);

  private date?: Date;
  /** A computed signal, so that a new minute only redraws the rows of a list whose text changes. */
  private text?: Signal<string>;

  transform<T extends DateLike | null | undefined>(value: T): T | string {
    const date = value ? toDate(value) : undefined;
    if (!date) return value;
    if (!this.text || this.date?.getTime() !== date.getTime()) {
      this.date = date;
      this.text = computed(() => this.describeAge(date));
    }
    return this.text();
  }

  private describeAge(date: Date): string {
    const seconds = Math.floor((this.clock.now().getTime() - date.getTime()) / 1000);
    if (seconds < 29) return this.labels.text('SHARED.just_now');
    const [unit, unitSeconds] = units.find(([, size]) => seconds >= size)!;
    return isolateDirection(formatTimeAgo(Math.floor(seconds / unitSeconds), unit));
  }
}
