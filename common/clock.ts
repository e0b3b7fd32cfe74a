// The shop's own clock: its days, deals and deliveries go by it, wherever a phone is.

export const minuteInMs = 60_000;
export const dayInMs = 24 * 60 * minuteInMs;

/** "2026-12-24" or "2026-12-24T12:00": a day or a time that somebody has chosen is the same on everybody's clock. */
const chosen = /^\d{4}-\d\d-\d\d(T[\d:.]+)?$/;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Making one takes much longer than using it. */
function formatterFor(zone: string): Intl.DateTimeFormat {
  const known = formatters.get(zone);
  if (known) return known;
  const made = new Intl.DateTimeFormat('sv-SE', {
    timeZone: zone,
    dateStyle: 'short',
    timeStyle: 'medium',
  });
  formatters.set(zone, made);
  return made;
}

/** As records name them. */
export const weekdays = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
];

/** What the clocks of a zone show at a time, as if it were UTC; without a zone, those of this machine. */
export function toLocalTime(time: string | Date, zone?: string): number {
  if (typeof time === 'string' && chosen.test(time)) {
    return Date.parse(time.includes('T') ? `${time}Z` : time);
  }
  const at = new Date(time);
  // Clients ask for their own zone only: a formatter for others takes a slow one some 300 ms to load.
  if (!zone) return at.getTime() - at.getTimezoneOffset() * minuteInMs;
  if (Number.isNaN(at.getTime())) return Number.NaN;
  const shown = formatterFor(zone).format(at).replace(' ', 'T');
  return Date.parse(`${shown}Z`) + (at.getTime() % 1000);
}

/** When the clocks of a zone show that. */
export function fromLocalTime(shown: number, zone?: string): Date {
  const guess = new Date(shown * 2 - toLocalTime(new Date(shown), zone));
  // They may have been changed in between.
  return new Date(guess.getTime() + shown - toLocalTime(guess, zone));
}

/** Midnight before a time that `toLocalTime` has told. */
export const startOfDay = (shown: number): number => shown - (shown % dayInMs);

/** Noon, so many days later. Where the clocks are changed, a day is shorter or longer than others. */
export function addDays(date: string | Date, days: number, zone?: string): Date {
  const shown = toLocalTime(date, zone);
  return fromLocalTime(startOfDay(shown) + (days + 0.5) * dayInMs, zone);
}

/** Whether a day has passed that was the last one for something. */
export const isDayOver = (lastDay: string | Date, now: Date, zone?: string): boolean =>
  addDays(now, 0, zone) > addDays(lastDay, 0, zone);

/** A part of a day, as records hold it: from "09:00 AM" to "12:00 PM", or in 24 hours. */
export interface TimeSpan {
  start: string;
  end: string;
}

export const isSameSpan = (one: TimeSpan, other?: TimeSpan): boolean =>
  one.start === other?.start && one.end === other.end;

/** How long after midnight a time of day is; NaN for any other text. */
export function timeOfDay(time: string): number {
  const [, hours, minutes, half] = /^(\d{1,2}):(\d{2})\s*([ap]m)?$/i.exec(time.trim()) ?? [];
  const hour = half ? (Number(hours) % 12) + (half.toLowerCase() === 'pm' ? 12 : 0) : Number(hours);
  return (hour * 60 + Number(minutes)) * minuteInMs;
}

/** From when to when, after midnight. One that ends at midnight or later ends the next day. */
export function timesOf(span: TimeSpan): { start: number; end: number } {
  const [start, end] = [timeOfDay(span.start), timeOfDay(span.end)];
  return { start, end: end > start ? end : end + dayInMs };
}

/** What phones have to know of it. */
export interface StoreClock {
  /** Such as "Asia/Kolkata". */
  zone: string;
  /** How many minutes it is ahead of UTC in January and in July. */
  ahead: number[];
}

const aheadIn = (zone?: string): number[] =>
  [0, 6]
    .map((month) => Date.UTC(2026, month))
    .map((time) => (toLocalTime(new Date(time), zone) - time) / minuteInMs);

export const storeClockIn = (zone: string): StoreClock => ({ zone, ahead: aheadIn(zone) });

/** The zone to ask for; nothing where this machine's own clock goes the same. */
export const zoneIfDifferent = (shop?: StoreClock): string | undefined =>
  shop && String(shop.ahead) !== String(aheadIn()) ? shop.zone : undefined;

/** The time in a zone, as this machine's own functions for dates show it. */
export function toZonedDate(zone: string | undefined, time: string | Date): Date {
  if (!zone && typeof time !== 'string') return time;
  return new Date(new Date(toLocalTime(time, zone)).toISOString().slice(0, -1));
}
