import { getNextDate } from './product-subscription';

const days = ['2026-03-04', '2026-03-05', '2026-03-07', '2026-03-06'].map(
  (day) => new Date(`${day}T06:00`),
);

it.each([
  ["not today's", '2026-03-05T05:00', 2],
  ["tomorrow's", '2026-03-04T23:00', 1],
  ['none after the last one', '2026-03-07T00:00', undefined],
])('finds the next delivery after today: %s', (_, now, position) => {
  const next = position === undefined ? undefined : days[position];
  expect(getNextDate({ ordersAt: days }, new Date(now))).toBe(next);
});
