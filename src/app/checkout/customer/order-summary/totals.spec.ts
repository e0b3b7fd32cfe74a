import type { OrderPriceFields } from './checkout';
import { findPriceDifferences } from './totals';

const line = (price: number, weight: string) => ({
  productId: 'rice',
  name: 'Rice',
  price,
  pack: { weight },
});
const order = (small: number, delivery: number, totalAmountToPaid: number) =>
  ({
    products: [line(small, '1 kg'), line(90, '5 kg')],
    couponDiscount: 10,
    membershipDiscount: 0,
    delivery,
    totalAmountToPaid,
  }) as OrderPriceFields;

it('returns only the amounts that have changed', () => {
  expect(findPriceDifferences(order(20, 40, 140), order(25, 0, 105))).toEqual([
    { name: 'Rice', from: 20, to: 25 },
    { label: 'ORDER_SUMMARY.delivery_charges', from: 40, to: 0 },
    { label: 'ORDER_SUMMARY.total_amount', from: 140, to: 105 },
  ]);
});
