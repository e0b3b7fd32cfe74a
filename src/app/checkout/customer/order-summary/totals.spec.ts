import { checkoutPrices } from '../../../../../common/money.ts';
import type { OrderLine } from '../../../orders/order';
import { type PriceChoices, orderAmounts } from './totals';

const lines = [
  { price: 118, mrpPrice: 150, gst: 18, quantity: 2, addOns: { totalPrice: 20 } },
  { price: 100, gst: 5, gstExclusive: true, quantity: 1 },
] as OrderLine[];
const prices = checkoutPrices(lines, {
  taxed: true,
  extraCharge: { type: 'flat', charge: 21 },
  delivery: { defaultDeliveryAmt: 42 },
});
const none = { couponDiscount: 0, membershipDiscount: 0 };

it.each<[string, PriceChoices, { delivery: number; tax: number; total: number }]>([
  ['brought', none, { delivery: 42, tax: 44, total: 424 }],
  ['fetched', { ...none, storePickupCharges: 21 }, { delivery: 0, tax: 43, total: 403 }],
  ['fetched for nothing', { ...none, storePickupCharges: 0 }, { delivery: 0, tax: 42, total: 382 }],
  [
    'with both discounts',
    { couponDiscount: 34.1, membershipDiscount: 30.69 },
    { delivery: 42, tax: 44, total: 359.21 },
  ],
  [
    'worth less than its discounts',
    { couponDiscount: 341, membershipDiscount: 100 },
    { delivery: 42, tax: 44, total: 0 },
  ],
])('tells what an order costs that is %s', (_, choices, expected) => {
  const { delivery, defaultGst, totalAmountToPaid } = orderAmounts(prices, choices);
  expect(delivery).toBe(expected.delivery);
  expect(defaultGst).toBeCloseTo(expected.tax, 9);
  expect(totalAmountToPaid).toBe(expected.total);
});
