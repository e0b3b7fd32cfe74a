import { deliverySchedule, isWindowOffered } from './delivery-schedule';
import type { TimeSchedule } from './delivery-settings';

const week = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const timeSchedules = [{ start: '09:00 AM', end: '12:00 PM' }];
const open = { isDeliverySchedule: true, deliveryDays: week, timeSchedules, maxDaysOfDelivery: 3 };
const today = { ...open, allowSameDayDelivery: true, lastDeliveryTime: '06:00 PM' };

// The 23rd is a Wednesday. With the hour from which windows can be met.
it.each([
  ['some weekdays', { ...open, deliveryDays: ['Friday'] }, '10:00', '25', '23 10:00'],
  ['today', today, '17:59', '23 24 25 26', '23 17:00'],
  ['too late for today', today, '18:00', '24 25 26', '23 18:00'],
  ['a notice into the next day', { ...open, minHrs: 5 }, '22:10', '24 25 26', '24 03:00'],
  ['a notice that costs today', { ...today, minHrs: 10 }, '20:00', '24 25 26', '24 06:00'],
  ['a notice of two days', { ...open, minHrs: 30 }, '20:00', '25 26', '25 02:00'],
  [
    'a notice of two days before a rare one',
    { ...open, minHrs: 30, deliveryDays: ['Friday'] },
    '20:00',
    '25',
    '25 02:00',
  ],
  ['no schedule', { ...open, isDeliverySchedule: false }, '10:00', '', '23 10:00'],
])('offers dates: %s', (_case, settings, time, days, earliest) => {
  const schedule = deliverySchedule(settings, new Date(`2026-12-23T${time}:00`));
  expect(schedule.dates.map((date) => date.getDate()).join(' ')).toBe(days);
  expect(schedule.earliest).toEqual(new Date(`2026-12-${earliest}`));
  // A store some time zones away reads the same day.
  expect(schedule.dates.filter((date) => date.getHours() !== 12)).toEqual([]);
});

const window = (start: string) => ({ start, end: '11:00 PM' });

it.each([
  ['in the evening, for the next morning', today, '2026-12-23T21:00', 0, '09:00 AM', true],
  ['in an hour that is over', today, '2026-12-23T14:30', 0, '01:00 PM', false],
  ['in the hour that runs', today, '2026-12-23T14:30', 0, '02:00 PM', true],
  [
    'with a notice into the next day',
    { ...open, minHrs: 5 },
    '2026-12-23T22:10',
    0,
    '02:00 AM',
    false,
  ],
  ['on the day after that', { ...open, minHrs: 5 }, '2026-12-23T22:10', 1, '02:00 AM', true],
  ['on the first of a year', { ...open, minHrs: 2 }, '2026-12-31T23:30', 0, '01:00 AM', true],
])('offers a window %s', (_case, settings, now, day, start, isOffered) => {
  const schedule = deliverySchedule(settings, new Date(now));
  expect(isWindowOffered(window(start), schedule.dates[day], schedule, [])).toBe(isOffered);
});

it('offers no window without room', () => {
  const [late, later] = ['02:00 PM', '03:00 PM'].map(window) as [TimeSchedule, TimeSchedule];
  const schedule = deliverySchedule(open, new Date(2026, 11, 23));
  const full = [
    { id: 'Fri Dec 25 2026', slots: [{ ...late, active: true, orderLimit: 5, orderCreated: 5 }] },
  ];
  const [thursday, friday] = schedule.dates;
  expect(isWindowOffered(late, thursday, schedule, full)).toBe(true);
  expect(isWindowOffered(later, friday, schedule, full)).toBe(true);
  expect(isWindowOffered(late, friday, schedule, full)).toBe(false);
});
