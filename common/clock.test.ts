import { expect, it } from 'vitest';
import { clockOf, foreignZone, timeIn } from './clock.ts';

const here = Intl.DateTimeFormat().resolvedOptions().timeZone;
/** Nowhere is the day further on. */
const island = 'Pacific/Kiritimati';

it('phones ask for the zone of the shop only where their own clock goes otherwise', () => {
  expect([here, island].map((zone) => foreignZone(clockOf(zone)))).toEqual([undefined, island]);
  // Shops that haven't told yet.
  expect(foreignZone(undefined)).toBeUndefined();
});

it('shows the time in the shop', () => {
  const shown = timeIn(island, new Date('2026-12-31T10:30:00Z'));
  expect([shown.getFullYear(), shown.getHours(), shown.getMinutes()]).toEqual([2027, 0, 30]);
});
