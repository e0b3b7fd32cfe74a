import type { StoredOrder } from '../../order';
import { applyPieceCounts } from './piece-counts';

const eggs = { price: 40, quantity: 1, pack: { variantType: 'pieces', perPcPrice: 10 } };
const rice = { price: 50, quantity: 3, couponDiscount: 20 };
const order = (first: object) =>
  ({
    products: [first, rice],
    totalMrp: 190,
    productsPrice: 190,
    couponDiscount: 20,
    delivery: 40,
    defaultGst: 5,
    totalAmountToPaid: 210,
    payment: { details: { amount: 210 } },
  }) as unknown as StoredOrder;

it.each([
  ['one piece less', eggs, { 0: 3 }, 180, 200],
  ['an unchanged number of pieces', eggs, { 0: 4 }, 190, 210],
  ['two packs with one piece less', { ...eggs, quantity: 2 }, { 0: 7 }, 220, 240],
  ['tax on top of the price', { ...eggs, gst: 5, gstExclusive: true }, { 0: 6 }, 213, 233],
  ['a line without pieces', eggs, { 1: 9 }, 190, 210],
])('recalculates the amounts for %s', (_, line, counts, totalMrp, totalAmountToPaid) => {
  expect(applyPieceCounts(order(line), counts)).toMatchObject({
    totalMrp,
    totalAmountToPaid,
    couponDiscount: 20,
    payment: { details: { amount: totalAmountToPaid } },
  });
});
