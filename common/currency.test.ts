import { expect, test } from 'vitest';
import { fromSmallestUnit, toSmallestUnit } from './currency.ts';

test.each([
  ['INR', 140.1, 14_010],
  ['usd', 1.15, 115],
  // Rounded up, so that it isn't less than the price.
  ['JPY', 140.4, 141],
  ['KWD', 1.25, 1250],
])('converts %s %d to %d of the smallest unit', (currency, amount, units) => {
  expect(toSmallestUnit(amount, currency)).toBe(units);
  expect(fromSmallestUnit(units, currency)).toBeGreaterThanOrEqual(amount);
});
