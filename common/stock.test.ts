import { expect, it } from 'vitest';
import {
  findQuantityProblem,
  isSoldOut,
  type QuantityLimits,
  type QuantityProblem,
} from './stock.ts';

const stops = { stopWhenNoQty: true };

it.each<[string, QuantityLimits, string | undefined, number, QuantityProblem?]>([
  ['as many as are left', stops, '48', 48],
  ['more than are left', stops, '48', 60, { reason: 'left', limit: 48 }],
  ['more than are left, but the product can be sold without stock', {}, '48', 60],
  ['none are left', stops, '0', 1, { reason: 'none', limit: 0 }],
  ['none are left, but the product can be sold without stock', {}, '0', 60],
  ['the stock is an empty text', stops, '', 60],
  ['the stock is missing', stops, undefined, 60],
  ['more than one order may hold', { maxQty: 5 }, '48', 6, { reason: 'most', limit: 5 }],
  ['the stock is the lower limit', { ...stops, maxQty: 5 }, '3', 6, { reason: 'left', limit: 3 }],
  ['a limit of 0 is none', { maxQty: 0 }, '', 600],
  ['fewer than the minimum', { minQty: 3 }, '', 2, { reason: 'least', limit: 3 }],
  [
    'fewer are left than the minimum',
    { ...stops, minQty: 3 },
    '2',
    3,
    { reason: 'none', limit: 0 },
  ],
])('checks a quantity: %s', (_, goods, stock, quantity, problem) => {
  expect(findQuantityProblem(goods, stock, quantity)).toEqual(problem);
});

it('is sold out if fewer units are left than the minimum quantity', () => {
  const left = ['3', '2', '0', ''];
  const soldOut = (goods: QuantityLimits) => left.filter((stock) => isSoldOut(goods, stock));
  expect(soldOut({ ...stops, minQty: 3 })).toEqual(['2', '0']);
  expect(soldOut({ ...stops, minQty: 0 })).toEqual(['0']);
  expect(soldOut({ minQty: 3 })).toEqual([]);
});
