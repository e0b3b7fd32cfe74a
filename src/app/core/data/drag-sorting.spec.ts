import { moveByDrag } from './drag-sorting';

const at = (time: string) => new Date(`2026-05-04T${time}Z`);
const listOf = (times: string) =>
  times.split(' ').map((time, index) => ({ id: 'ABCD'.charAt(index), sortedAt: at(time) }));

it.each([
  [0, 2, '10:00 09:00 08:00 07:00', 'BCAD', { A: '07:30' }],
  [3, 1, '10:00 09:00 08:00 07:00', 'ADBC', { D: '09:30' }],
  [1, 3, '10:00 09:00 08:00 07:00', 'ACDB', { B: '06:55' }],
  [2, 0, '10:00 09:00 08:00 07:00', 'CABD', { C: '10:05' }],
  // Two people had moved B and C to the same position.
  [3, 2, '10:00 09:00 09:00 08:00', 'ABDC', { B: '09:00:02', D: '09:00:01' }],
  [0, 1, '09:00 09:00 09:00 08:00', 'BACD', { B: '09:00:02', A: '09:00:01' }],
])('moves row %i to position %i in a list with the times %s', (from, to, times, order, changes) => {
  const { moved, changed } = moveByDrag(listOf(times), from, to);
  expect(moved.map(({ id }) => id).join('')).toBe(order);
  expect(changed).toEqual(
    Object.entries(changes).map(([id, time]) => ({ id, sortedAt: at(time) })),
  );
  // The order in which the database returns the list.
  expect(moved.toSorted((a, b) => +b.sortedAt - +a.sortedAt)).toEqual(moved);
});
