import type { StoredOrder } from '../../order';
import { withPieceCounts } from './piece-counts';

const eggs = { price: 40, quantity: 1, totalPieces: 4, pack: { perPcPrice: 10 } };
const rice = { price: 50, quantity: 3 };
const order = (first: object) =>
  ({
    products: [first, rice],
    totalMrp: 190,
    productsPrice: 190,
    couponDiscount: 20,
    defaultGst: 5,
    totalAmountToPaid: 210,
    payment: { details: { amount: 210 } },
  }) as unknown as StoredOrder;

it.each([
  ['one piece less', eggs, { 0: 3 }, 180, 200],
  ['as many as before', eggs, { 0: 4 }, 190, 210],
  ['two such packs', { ...eggs, quantity: 2 }, { 0: 5 }, 210, 230],
  ['tax on top of the price', { ...eggs, gst: 5, gstExclusive: true }, { 0: 6 }, 211, 231],
  ['a line without pieces', eggs, { 1: 9 }, 190, 210],
])('%s', (_, line, counts, productsPrice, totalAmountToPaid) => {
  const counted = withPieceCounts(order(line), counts);
  expect(counted).toMatchObject({
    totalMrp: productsPrice,
    productsPrice,
    totalAmountToPaid,
    couponDiscount: 20,
    payment: { details: { amount: totalAmountToPaid } },
  });
});
