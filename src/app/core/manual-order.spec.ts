import { moveByHand } from './manual-order';

const at = (time: string) => new Date(`2026-05-04T${time}Z`);
const list = ['10:00', '09:00', '08:00', '07:00'].map((time) => ({ id: time, sortedAt: at(time) }));

it.each([
  [0, 2, '07:30', '09:00 08:00 10:00 07:00'],
  [3, 1, '09:30', '10:00 07:00 09:00 08:00'],
  [1, 3, '06:55', '10:00 08:00 07:00 09:00'],
  [2, 0, '10:05', '08:00 10:00 09:00 07:00'],
])('moves row %i to %i with one new time', (from, to, time, order) => {
  const save = vi.fn();
  const moved = moveByHand(list, { from, to, complete() {} }, save);
  expect(save.mock.calls).toEqual([[list[from].id, at(time)]]);
  expect(moved.map(({ id }) => id).join(' ')).toBe(order);
  // What the store will answer.
  expect(moved.toSorted((a, b) => +b.sortedAt - +a.sortedAt)).toEqual(moved);
});

it('writes nothing for a row that was put back', () => {
  const save = vi.fn();
  expect(moveByHand(list, { from: 1, to: 1, complete() {} }, save)).toBe(list);
  expect(save).not.toHaveBeenCalled();
});
