import { expect, it } from 'vitest';
import { creditItems, totalOf } from './billed-items.ts';

it.each([
  [300, [100, 200]],
  [30, [10, 20]],
  [0.01, [0.01]],
])('splits a credit of %s in proportion to the prices', (amount, parts) => {
  const items = [100, 200].map((total) => ({ name: 'Tea', rate: 5, total }));
  expect(creditItems(items, amount).map(({ total }) => total)).toEqual(parts);
});

it('credits the exact amount for many items that cost little', () => {
  const items = Array.from({ length: 150 }, () => ({ name: 'Tea', rate: 5, total: 1 }));
  expect(totalOf(creditItems(items, 1))).toBe(1);
});
