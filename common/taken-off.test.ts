import { expect, it } from 'vitest';
import type { LineRecord } from './records.ts';
import { unitsWorth } from './taken-off.ts';

const pack = { weight: '6', variantType: 'pieces', price: 60 };

it.each<[string, Partial<LineRecord>, number, number]>([
  ['shares the discounts', { price: 100, quantity: 4, couponDiscount: 40 }, 2, 180],
  [
    'takes a pack at the price of the pieces that were counted',
    { price: 30, quantity: 2, pack },
    1,
    30,
  ],
  ['takes the tax off too', { price: 100, quantity: 1, gst: 5, gstExclusive: true }, 1, 105],
  ['gives no money for gifts', { price: 50, quantity: 1, orderType: 'free' }, 1, 0],
])('%s', (_rule, line, units, worth) => {
  const order = { products: [line as LineRecord], defaultGst: 5 };
  expect(unitsWorth(order, 0, units)).toBe(worth);
});
