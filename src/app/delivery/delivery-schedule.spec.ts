import { deliverySchedule, isWindowOffered } from './delivery-schedule';

const week = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const timeSchedules = [{ start: '09:00 AM', end: '12:00 PM' }];
const open = { isDeliverySchedule: true, deliveryDays: week, timeSchedules, maxDaysOfDelivery: 3 };
const today = { ...open, allowSameDayDelivery: true, lastDeliveryTime: '06:00 PM' };

// The 23rd is a Wednesday.
it.each([
  ['some weekdays', { ...open, deliveryDays: ['Friday'] }, '10:00', '25', 0],
  ['today', today, '17:59', '23 24 25 26', 17],
  ['too late for today', today, '18:00', '24 25 26', 18],
  ['a notice into the next day', { ...open, minHrs: 5 }, '22:10', '24 25 26', 3],
  ['a notice that costs today', { ...today, minHrs: 10 }, '20:00', '25 26', 6],
  ['a notice of two days', { ...open, minHrs: 30 }, '20:00', '25 26', 2],
  ['no schedule', { ...open, isDeliverySchedule: false }, '10:00', '', 0],
])('offers dates: %s', (_case, settings, time, days, firstHour) => {
  const schedule = deliverySchedule(settings, new Date(`2026-12-23T${time}:00`));
  expect(schedule.dates.map((date) => date.getDate()).join(' ')).toBe(days);
  expect(schedule.firstHour).toBe(firstHour);
});

it('offers windows that can still be met and have room', () => {
  const [first, second] = [new Date(2026, 11, 24), new Date(2026, 11, 25)];
  const schedule = { dates: [first, second], firstHour: 14 };
  const [early, late] = ['01:00 PM', '02:00 PM'].map((start) => ({ start, end: '04:00 PM' }));
  const full = [
    { id: 'Fri Dec 25 2026', slots: [{ ...late, active: true, orderLimit: 5, orderCreated: 5 }] },
  ];
  expect(isWindowOffered(early, first, schedule, full)).toBe(false);
  expect(isWindowOffered(late, first, schedule, full)).toBe(true);
  expect(isWindowOffered(early, second, schedule, full)).toBe(true);
  expect(isWindowOffered(late, second, schedule, full)).toBe(false);
});
