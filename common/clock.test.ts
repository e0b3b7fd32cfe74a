import { expect, it } from 'vitest';
import {
  addDays,
  createStoreClock,
  fromLocalTime,
  getNonLocalZone,
  isDayOver,
  toLocalTime,
  toZonedDate,
} from './clock.ts';

const here = Intl.DateTimeFormat().resolvedOptions().timeZone;
/** The time zone that is furthest ahead of UTC. */
const island = 'Pacific/Kiritimati';

it("returns the store's time zone only if the phone's clock differs", () => {
  expect([here, island].map((zone) => getNonLocalZone(createStoreClock(zone)))).toEqual([
    undefined,
    island,
  ]);
  // The store's record has no time zone yet.
  expect(getNonLocalZone(undefined)).toBeUndefined();
});

it("shows the time in the store's time zone", () => {
  const shown = toZonedDate(island, new Date('2026-12-31T10:30:00Z'));
  expect([shown.getFullYear(), shown.getHours(), shown.getMinutes()]).toEqual([2027, 0, 30]);
});

const berlin = 'Europe/Berlin';

it.each([
  ['Asia/Kolkata', '2026-12-24T12:00', '2026-12-24T06:30:00.000Z'],
  ['Pacific/Auckland', '2026-12-24T12:00', '2026-12-23T23:00:00.000Z'],
  ['America/Los_Angeles', '2026-12-24T12:00', '2026-12-24T20:00:00.000Z'],
  // The clocks are changed that night.
  [berlin, '2026-03-29T01:59', '2026-03-29T00:59:00.000Z'],
  [berlin, '2026-03-29T03:00', '2026-03-29T01:00:00.000Z'],
  [berlin, '2026-10-25T12:00', '2026-10-25T11:00:00.000Z'],
])('in %s, the local time %s is %s', (zone, chosen, moment) => {
  expect(fromLocalTime(toLocalTime(chosen, zone), zone).toISOString()).toBe(moment);
  expect(toLocalTime(moment, zone)).toBe(toLocalTime(chosen));
});

it.each([
  // Late in the evening before the day with 23 hours, and after midnight before the one with 25.
  ['2026-03-27T22:30:00Z', ['2026-03-28', '2026-03-29', '2026-03-30']],
  ['2026-10-23T22:30:00Z', ['2026-10-25', '2026-10-26', '2026-10-27']],
])('returns each of the days after %s once, even if the clocks change', (now, days) => {
  const found = [1, 2, 3].map((ahead) => addDays(new Date(now), ahead, berlin));
  expect(found.map((day) => day.toLocaleDateString('sv-SE', { timeZone: berlin }))).toEqual(days);
});

it.each([
  ['2026-12-31T00:00', '2026-12-31T22:59:59Z', false],
  ['2026-12-31T00:00', '2026-12-31T23:00:00Z', true],
  // The last day given as a moment of that day.
  ['2026-12-30T23:00:00Z', '2026-12-31T22:59:59Z', false],
  // Imported, in a format that can't be read.
  ['31/12/2027', '2026-12-31T00:00:00Z', true],
])('the day %s is over at %s: %s', (lastDay, now, over) => {
  expect(isDayOver(lastDay, new Date(now), berlin)).toBe(over);
});
