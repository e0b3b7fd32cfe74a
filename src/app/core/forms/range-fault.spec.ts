import { findRangeFault } from './range-fault';

it.each([
  [5, '4', true],
  ['5', 5, false],
  [5, 0, false],
  [5, '', false],
  [null, 4, false],
])('a minimum of %j and a maximum of %j', (minimum, maximum, isFault) => {
  expect(findRangeFault(minimum, maximum) !== '').toBe(isFault);
});
