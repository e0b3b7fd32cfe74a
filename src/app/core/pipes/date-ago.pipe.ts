import { Pipe, type PipeTransform } from '@angular/core';
import { type Moment, toDate } from '../dates';

const units: [name: string, seconds: number][] = [
  ['year', 31_536_000],
  ['month', 2_592_000],
  ['week', 604_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
];

/** A past moment as "3 days ago"; what is no moment stays as it is. */
@Pipe({ name: 'dateAgo' })
export class DateAgoPipe implements PipeTransform {
  transform<T extends Moment | null | undefined>(value: T): T | string {
    const date = value ? toDate(value) : undefined;
    if (!date) return value;
    const seconds = Math.floor((Date.now() - date.getTime()) / 1000);
    if (seconds < 29) return 'Just now';
    const [unit, length] = units.find(([, size]) => seconds >= size) ?? ['second', 1];
    const count = Math.floor(seconds / length);
    return `${count} ${unit}${count === 1 ? '' : 's'} ago`;
  }
}
