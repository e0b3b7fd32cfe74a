import { expect, it } from 'vitest';
import { createResaleOrder } from './resale.ts';

/** The pack as it was ordered. Since then, the staff have corrected the number of pieces. */
const pieces = { variantType: 'pieces', weight: '6', price: 30 };

it.each([
  ['the price includes tax', { price: 100, gst: 18, quantity: 2 }, 118, [200, 36, 236, 200, 36]],
  [
    'tax is added to the price',
    { price: 100, gst: 18, gstExclusive: true, quantity: 2 },
    118,
    [200, 36, 236, 236, 0],
  ],
  ['no tax rate', { price: 50, gst: 0, quantity: 3 }, 60, [180, 0, 180, 150, 30]],
  // 3 for 100: the customer sees 33.33, and may resell at that price.
  [
    'the price has more decimals than the screen shows',
    { price: 100 / 3, gst: 0, quantity: 3 },
    33.33,
    [99.99, 0, 99.99, 99.99, 0],
  ],
  ['no resale price', { price: 50, gst: 5, quantity: 1 }, null, [0, 0, 0, 50, -50]],
  [
    'the staff have corrected the number of pieces',
    { price: 25, gst: 0, quantity: 2, pack: pieces },
    40,
    [80, 0, 80, 50, 30],
  ],
  ['nothing was delivered', { price: 90, gst: 5, quantity: 0 }, 100, [0, 0, 0, 0, 0]],
])('calculates the prices of a resale: %s', (_, line, price, expected) => {
  const { subtotal, gst, resaleAt, purchasedAt, profit } = createResaleOrder(
    [{ gstExclusive: false, ...line }],
    [price],
  ).priceDetails;
  expect([subtotal, gst, resaleAt, purchasedAt, profit]).toEqual(
    expected.map((amount) => expect.closeTo(amount, 9)),
  );
});
