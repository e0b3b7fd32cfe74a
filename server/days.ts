// Days as the store counts them, on the clock of its own time zone.

/** `2026-03-05`; such texts compare like the days themselves. */
export const isoDay = (date: Date, zone: string): string =>
  date.toLocaleDateString('sv-SE', { timeZone: zone });

/** `Thu Mar 05 2026`, as the days of delivery slots are named. */
export function dayText(date: Date, zone: string): string {
  const options = { weekday: 'short', month: 'short', day: '2-digit', year: 'numeric' } as const;
  return date.toLocaleDateString('en-US', { timeZone: zone, ...options }).replaceAll(',', '');
}

export const weekday = (date: Date, zone: string): string =>
  date.toLocaleDateString('en-US', { timeZone: zone, weekday: 'long' });

export const daysLater = (date: Date, days: number): Date =>
  new Date(date.getTime() + days * 86_400_000);
