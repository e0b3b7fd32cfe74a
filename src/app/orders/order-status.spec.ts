import { checkChange } from './order-status';

it.each([
  ['Pending', 'Confirmed', 'open'],
  ['Confirmed', 'Confirmed', 'done'],
  ['Confirmed', 'Cancelled', 'open'],
  // What another person did first isn't undone by a late tap.
  ['Cancelled', 'Confirmed', 'changed'],
  ['Dispatched', 'Confirmed', 'changed'],
  ['Confirmed', 'Rejected', 'changed'],
  ['Delivered', 'Cancelled', 'changed'],
  ['Returned', 'Delivered', 'changed'],
] as const)('from %s to %s: %s', (now, status, answer) => {
  expect(checkChange(now, status)).toBe(answer);
});
