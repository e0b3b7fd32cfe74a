import {
  calculatePersonalPrices,
  findRunningDeal,
  formatTimeLeft,
  lowStockCount,
} from './display-product';
import type { Product } from './product';

const lamp: Product = { prodName: 'Lamp', prodPrice: 200, discountedPrice: 190 };
const eggs: Product = {
  prodName: 'Eggs',
  prodPrice: 1,
  discountedPrice: 1,
  isPriceList: true,
  priceList: [
    { weight: '6', price: 10, discountedPrice: 8, totalQuantity: '3' },
    { weight: '12', price: 20, totalQuantity: '0' },
  ],
};

it.each<[string, Partial<Product>, object, boolean, number]>([
  ['as stored', {}, {}, false, 190],
  ['no discounted price', { discountedPrice: 0 }, {}, false, 200],
  ['deal, from the full price', {}, { dealDiscount: 10 }, false, 180],
  ['retailer, in per cent', {}, { retailDiscount: 25 }, true, 150],
  ['retailer, by an amount', {}, { retailDiscount: 30, retailDiscountType: 'flat' }, true, 170],
  ['retailer instead of deal', {}, { dealDiscount: 10, retailDiscount: 25 }, true, 150],
  ['not a retailer', {}, { retailDiscount: 25 }, false, 190],
  ['nothing left to pay', { prodPrice: 0, discountedPrice: 0 }, { dealDiscount: 10 }, false, 0],
])(
  'calculates the price that the customer pays: %s',
  (_, stored, offer, isRetailer, discountedPrice) => {
    const product = { ...lamp, ...stored };
    const shown = { prodPrice: product.prodPrice, discountedPrice };
    expect(calculatePersonalPrices(product, offer, isRetailer)).toEqual(shown);
  },
);

it.each([
  ['as stored', {}, [8, 20]],
  ['deal, where it is lower', { dealDiscount: 10 }, [8, 18]],
])(
  'calculates the price of each variant without changing the product: %s',
  (_, offer, expected) => {
    const { priceList, ...others } = calculatePersonalPrices(eggs, offer, false);
    expect(priceList?.map((row) => row.discountedPrice)).toEqual(expected);
    expect(others).toEqual({});
    expect(eggs.priceList?.[0]?.discountedPrice).toBe(8);
  },
);

it('takes a fixed retail discount off the whole pack, even if prices are per piece', () => {
  const offer = { retailDiscount: 12, retailDiscountType: 'flat' };
  const { priceList } = calculatePersonalPrices({ ...eggs, variantType: 'pieces' }, offer, true);
  expect(priceList?.map((row) => row.discountedPrice)).toEqual([8, 19]);
});

it.each([
  [50 * 3_600_000 + 5 * 60_000 + 3_999, '50:05:03'],
  [59_000, '0:00:59'],
])('formats %d ms as %s', (milliseconds, text) => {
  expect(formatTimeLeft(milliseconds)).toBe(text);
});

it('returns the discount and the remaining time of a deal only while it runs', () => {
  // A deal starts and ends on the day of `date`, at the time of day of `time`.
  const at = (day: number, hour: number, minute = 0, second = 0) =>
    new Date(2026, 2, day, hour, minute, second);
  const moment = (hour: number) => ({
    date: at(5, 3).toISOString(),
    time: at(1, hour, 0, 42).toISOString(),
  });
  const deal = { isAllowed: true, discount: 10, start: moment(10), end: moment(12) };
  const answers = [at(5, 10), at(5, 11, 59, 30), at(5, 12)].map((now) =>
    findRunningDeal(deal, undefined, now),
  );
  expect(answers).toEqual([{}, { discount: 10, dealTime: '0:00:30' }, {}]);

  const endless = { ...deal, end: { date: '', time: '' } };
  expect(findRunningDeal(endless, undefined, at(5, 11))).toEqual({});

  const specificUsers = { active: true, users: [{ id: 'meera', discount: 25 }] };
  const own = (uid?: string) =>
    findRunningDeal({ ...deal, specificUsers }, uid, at(5, 11)).discount;
  expect([own('meera'), own('rahul'), own()]).toEqual([25, undefined, undefined]);
});

it.each([
  ['3', 3],
  ['5', 5],
  ['6', 0],
  ['0', 0],
  ['-2', 0],
  ['', 0],
  ['many', 0],
  [undefined, 0],
])('with a limit of 5, announces a stock of %j as %d', (productQty, announced) => {
  expect(lowStockCount({ ...lamp, productQty }, 5)).toBe(announced);
});

it('announces no low stock if too little is left for the minimum quantity', () => {
  const left = { ...lamp, productQty: '2', stopWhenNoQty: true };
  expect([
    lowStockCount({ ...left, minQty: 2 }, 5),
    lowStockCount({ ...left, minQty: 3 }, 5),
  ]).toEqual([2, 0]);
});

it('announces the stock of the chosen variant', () => {
  expect([lowStockCount(eggs, 5), lowStockCount(eggs, 5, 1)]).toEqual([3, 0]);
});
