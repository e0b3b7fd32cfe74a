import { expect, it } from 'vitest';
import { mayCancel } from './cancel-window.ts';

const cash = { status: 'Confirmed', payment: { mode: 'cash' } };
const unpaid = { status: 'Confirmed', payment: { mode: null } };

it.each([
  [cash, '1:30', 89.9, true],
  [cash, '1:30', 90, false],
  [cash, '0:0', 0, false],
  [cash, '15', 1, false],
  [cash, '', 1e9, true],
  [{ ...cash, status: 'Dispatched' }, '', 1, false],
  [unpaid, '1:30', 1e9, true],
  [{ ...unpaid, payment: { completed: true, mode: 'stripe' } }, '1:30', 90, false],
  [{ ...unpaid, status: 'Dispatched' }, '1:30', 1, false],
])('%j, window %s, %d seconds after the order: %s', (order, window, seconds, may) => {
  expect(mayCancel(order, seconds * 1000, window)).toBe(may);
});
