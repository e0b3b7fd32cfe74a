// The shop's own clock: its days, deals and deliveries go by it, wherever a phone is.

const minute = 60_000;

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
export function clock(time: string | Date, zone?: string): number {
  const at = new Date(time);
  // Clients ask for their own zone only: a formatter for others takes a slow one some 300 ms to load.
  if (!zone) return at.getTime() - at.getTimezoneOffset() * minute;
  const shown = at.toLocaleString('sv-SE', { timeZone: zone }).replace(' ', 'T');
  return Date.parse(`${shown}Z`) + (at.getTime() % 1000);
}

/** What phones have to know of it. */
export interface ShopClock {
  /** Such as "Asia/Kolkata". */
  zone: string;
  /** How many minutes it is ahead of UTC in January and in July. */
  ahead: number[];
}

const aheadIn = (zone?: string): number[] =>
  [0, 6]
    .map((month) => Date.UTC(2026, month))
    .map((time) => (clock(new Date(time), zone) - time) / minute);

export const clockOf = (zone: string): ShopClock => ({ zone, ahead: aheadIn(zone) });

/** The zone to ask for; nothing where this machine's own clock goes the same. */
export const foreignZone = (shop?: ShopClock): string | undefined =>
  shop && String(shop.ahead) !== String(aheadIn()) ? shop.zone : undefined;

/** The time in a zone, as this machine's own functions for dates show it. */
export function timeIn(zone: string | undefined, now: Date): Date {
  if (!zone) return now;
  return new Date(new Date(clock(now, zone)).toISOString().slice(0, -1));
}
