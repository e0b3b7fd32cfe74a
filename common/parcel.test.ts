import { expect, it } from 'vitest';
import { parcelCost } from './parcel.ts';

const rates = { deliveryByWeight: { baseCost: 50, baseWeight: 5, cost: 10 }, gst: 18 };

it.each([
  ['light', 0, 2, 59],
  ['heavy, over some distance', 23.456, 8, 122.08],
])('calculates the price of a parcel: %s', (_, wayCost, weight, cost) => {
  expect(parcelCost(rates, wayCost, weight)).toBe(cost);
});
