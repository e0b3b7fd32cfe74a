import { beforeEach, expect, it } from 'vitest';
import type { Fields } from '../db.ts';
import type { Order } from '../records.ts';
import { openShop, type Shop } from '../test-shop.ts';
import { fairTotal } from './fair-total.ts';

let shop: Shop;
beforeEach(async () => {
  shop = await openShop();
  const documents = {
    'settings/store': {
      extraCharge: { type: 'flat', charge: 21 },
      freeProducts: [
        { id: 'g', orderAmount: 371.5, freeProduct: { productId: 'tea', quantity: 1 } },
      ],
    },
    'settings/environment': { priceForRetail: true },
    'features/delivery': {
      defaultDeliveryAmt: '42',
      isStorePickup: true,
      storePickupCharges: '20',
    },
    'features/delivery/custom/Express': { defaultDeliveryAmt: '90' },
    'products/shirt': { prodPrice: 150, discountedPrice: 118, gst: 18, templateId: 'print' },
    'products/cushion': { prodPrice: 100, gst: 5, gstExclusive: true, retailDiscount: 10 },
    'templates/print': { sections: [{ options: [{ name: 'Initials', price: 10 }] }] },
    'features/coupons/codes/ten': {
      name: 'TEN',
      amount: 10,
      maxDiscount: 50,
      qty: 9,
      perUser: 1,
      validUpto: '2026-12-31T00:00:00Z',
    },
  };
  for (const [path, data] of Object.entries(documents)) await shop.db.set(path, data);
});

const benefits = { discount: 10, maxDiscount: 50 };
const isMember = (more: object) => ({
  membership: { isMember: true, planConfig: { ...benefits, ...more } },
});
const gift = { productId: 'tea', quantity: 1, price: 0, orderType: 'free' };

it.each<[string, Partial<Order>, object, number | undefined]>([
  ['plain', {}, {}, 424],
  ['with a coupon', { couponId: 'ten' }, {}, 389.9],
  ['with a coupon, for a member', { couponId: 'ten' }, isMember({}), 359.21],
  ['for a member who pays no delivery', {}, isMember({ isDeliveryFree: true }), 347.9],
  ['for a retailer', {}, { subRole: 'retailer' }, 413.5],
  ['fetched at the store', { storePickupObj: { charges: 0 } }, {}, 402],
  ['brought faster', { deliveryOption: 'Express' }, {}, 472],
  [
    'fetched as always, where the option says nothing of it',
    { deliveryOption: 'Express', storePickupObj: { charges: 0 } },
    {},
    402,
  ],
  ['brought in a way that the store does not know', { deliveryOption: 'Fast' }, {}, undefined],
  ['with an unknown coupon', { couponId: 'x' }, {}, undefined],
])('an order costs, %s', async (_, order, customer, total) => {
  await shop.db.update('users/meera', { ...customer });
  const options = { 0: [{ options: [{ name: 'Initials', price: 0 }], quantity: 2 }] };
  const products = [
    { productId: 'shirt', quantity: 2, price: 1, addOns: { totalPrice: -500, options } },
    { productId: 'cushion', quantity: 1, price: 1 },
  ];
  const data = { userId: 'meera', products, address: { pincode: '1' }, ...order } as Order;
  expect(await fairTotal(shop, { id: 'o1', data }, false)).toBe(total);
  const withGift = { ...data, products: [...products, gift] };
  expect(await fairTotal(shop, { id: 'o1', data: withGift }, false)).toBe(total);
  const tooMany = { ...data, products: [...products, gift, gift] };
  expect(await fairTotal(shop, { id: 'o1', data: tooMany }, false)).toBeUndefined();
});

it.each([undefined, -100])('add-ons cost as much as one for a quantity of %s', async (quantity) => {
  const options = { 0: [{ options: [{ name: 'Initials', price: 10 }], quantity }] };
  const products = [{ productId: 'shirt', quantity: 1, price: 1, addOns: { options } }];
  const data = { userId: 'meera', products, address: { pincode: '1' } } as unknown as Order;
  const once = structuredClone(data);
  once.products[0]!.addOns!.options![0]![0]!.quantity = 1;
  const total = await fairTotal(shop, { id: 'o1', data: once }, false);
  expect(total).toBeGreaterThan(118);
  expect(await fairTotal(shop, { id: 'o1', data }, false)).toBe(total);
});

it('two sections of add-ons may offer the same name at different prices', async () => {
  const sections = [40, 80].map((price) => ({ options: [{ name: 'Regular', price }] }));
  await shop.db.set('templates/print', { sections });
  const total = (price: number) => {
    const addOns = { options: { 0: [{ options: [{ name: 'Regular', price }], quantity: 1 }] } };
    const products = [{ productId: 'shirt', quantity: 1, price: 1, addOns }];
    const data = { userId: 'meera', products, address: { pincode: '1' } } as unknown as Order;
    return fairTotal(shop, { id: 'o1', data }, false);
  };
  expect((await total(80))! - (await total(40))!).toBe(40);
  expect(await total(1)).toBe(await total(40));
});

it.each<[string, number, string, boolean, number?]>([
  ['for all that it delivers', 6, 'tea', true],
  ['for less than it delivers', 1, 'tea', false],
  ['for other goods', 6, 'lamp', false],
  ['for a part of a delivery', 1, 'tea', false, 0.5],
])('a subscription can be sold %s', async (_, quantity, id, isSold, totalDeliveries = 3) => {
  const subData = { type: 'daily', qtyPerDay: 2, totalDeliveries, product: { id } };
  const products = [{ productId: 'tea', quantity, price: 1, orderType: 'subscription', subData }];
  const data = { userId: 'meera', products, address: { pincode: '1' } } as unknown as Order;
  const total = await fairTotal(shop, { id: 'o1', data }, false);
  expect(total !== undefined).toBe(isSold);
});

it.each(['quotation', undefined])(
  'only the staff sell what has no price (%s)',
  async (productType) => {
    await shop.db.set('products/kitchen', { productType, prodPrice: productType && 900 });
    const products = [{ productId: 'kitchen', quantity: 1, price: 0 }];
    const data = { userId: 'meera', products, address: { pincode: '1' } } as unknown as Order;
    expect(await fairTotal(shop, { id: 'o1', data }, false)).toBeUndefined();
  },
);

it.each<[string, Fields]>([
  ['a price below 0', { prodPrice: -200 }],
  ['a price that is no number', { prodPrice: 'cheap' }],
  [
    'a quantity price below 0',
    { priceSlabs: { active: true, singleSlabs: [{ qty: [1, 9], price: -90, mrp: 0 }] } },
  ],
  ['an extra charge below 0', { extraCharges: { active: true, chargeAllQty: true, charge: -90 } }],
  ['a tax below 0', { gst: -300, gstExclusive: true }],
])("a vendor's goods pay for no others: %s", async (_, more) => {
  await shop.db.set('products/jam', { prodPrice: 1, vendorId: 'vikram', ...more });
  const total = (ids: string[]) => {
    const products = ids.map((productId) => ({ productId, quantity: 1, price: 1 }));
    const data = { userId: 'meera', products, address: { pincode: '1' } } as unknown as Order;
    return fairTotal(shop, { id: 'o1', data }, false);
  };
  const both = await total(['lamp', 'jam']);
  expect(both === undefined || both >= (await total(['lamp']))!).toBe(true);
});
