import { bookableDays } from './slot-choice.component';

it('offers only days and time slots that are not over', () => {
  const slot = (start: string, end: string) => ({ start, end, slotLimit: 1 });
  const morning = slot('09:00', '12:00');
  const night = slot('22:00', '00:00');
  const schedules = [
    { day: 'Thursday', active: true, schedule: [morning, night] },
    { day: 'Friday', active: true, schedule: [morning] },
  ];
  const offered = (time: string) =>
    bookableDays({ maxDays: 2, schedules }, new Date(`2026-12-31T${time}`)).map((day) =>
      [day.date.getDate(), ...day.schedules.map(({ start }) => start)].join(' '),
    );
  expect(offered('11:59')).toEqual(['31 09:00 22:00', '1 09:00']);
  expect(offered('12:00')).toEqual(['31 22:00', '1 09:00']);
  expect(offered('23:59')).toEqual(['31 22:00', '1 09:00']);
  // A service that takes two hours.
  const short = { maxDays: 1, schedules, duration: { hours: 2 } };
  const left = (time: string, kind?: 'appointments') =>
    bookableDays(short, new Date(`2026-12-31T${time}`), kind).flatMap((day) => day.schedules);
  expect(left('10:00')).toEqual([morning, night]);
  expect(left('10:01')).toEqual([night]);
  expect(left('09:01', 'appointments')).toEqual([night]);
});
