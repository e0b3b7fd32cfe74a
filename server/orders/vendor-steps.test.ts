import { expect, it } from 'vitest';
import type { VendorProgress } from '../../common/vendor-step.ts';
import type { Line, Order } from '../records.ts';
import { openTestStore, TEA } from '../test-store.ts';
import { applyVendorStep } from './vendor-steps.ts';

type Own = [vendor: string, status: VendorProgress, missing?: number];

/** Returns an order with three units per line. */
const order = (...lines: Own[]) => ({
  products: lines.map(([id, status, unavailableQty = 0]): Line => ({
    ...TEA,
    quantity: 3,
    vendorStatus: { id, status, unavailableQty },
  })),
  vendors: ['vikram', 'farm'].map((id) => ({ id, status: 'notSet', vendor: {} })),
});

/** Returns Vikram's lines as his screen showed them, with the units that are unavailable now. */
const seen = ({ products }: Pick<Order, 'products'>, missing: number[] = []) =>
  products.flatMap(({ quantity, vendorStatus }, index) =>
    vendorStatus?.id === 'vikram'
      ? [
          {
            index,
            quantity,
            seen: vendorStatus,
            missing: missing[index] ?? vendorStatus.unavailableQty,
          },
        ]
      : [],
  );

it.each<[VendorProgress, Own[], VendorProgress[], string]>([
  [
    'prepared',
    [
      ['vikram', 'notSet', 3],
      ['vikram', 'notSet', 1],
    ],
    ['cancelled', 'prepared'],
    'prepared',
  ],
  [
    'cancelled',
    [
      ['vikram', 'notSet'],
      ['farm', 'prepared'],
    ],
    ['cancelled', 'prepared'],
    'cancelled',
  ],
  [
    'dispatched',
    [
      ['vikram', 'cancelled'],
      ['vikram', 'prepared'],
    ],
    ['cancelled', 'dispatched'],
    'dispatched',
  ],
  ['notSet', [['vikram', 'notSet', 1]], ['notSet'], 'partiallyCancelled'],
  [
    'notSet',
    [
      ['vikram', 'notSet'],
      ['farm', 'cancelled'],
    ],
    ['notSet', 'cancelled'],
    'partiallyCancelled',
  ],
  [
    'notSet',
    [
      ['vikram', 'notSet'],
      ['farm', 'notSet'],
    ],
    ['notSet', 'notSet'],
    'notSet',
  ],
])('applies a vendor\'s step "%s" to %j', (step, lines, expected, own) => {
  const before = order(...lines);
  const { products, vendors } = applyVendorStep(before, 'vikram', { step, lines: seen(before) });
  expect(products.map(({ vendorStatus }) => vendorStatus?.status)).toEqual(expected);
  expect(vendors?.map(({ status }) => status)).toEqual([own, 'notSet']);
});

it('lets vendors and the customer change only their own parts of an order', async () => {
  const shop = await openTestStore();
  await shop.db.set('users/vikram', { role: 'vendor' });
  await shop.db.set('users/farm', { role: 'vendor' });
  const open = order(['vikram', 'notSet'], ['farm', 'notSet']);
  const set = (more: object) => shop.db.update('orders/o1', { ...more });
  await shop.order('o1', {}, { ...open, vendorIds: ['vikram', 'farm'] });
  const say = (uid: string, step: string, lines: object[] = seen(open, [1])) =>
    shop.call('orders-setVendorStatus', { orderDocId: 'o1', step, lines }, uid);
  const rate = (uid: string, index = 1) =>
    shop.call('orders-rateLine', { orderDocId: 'o1', index, rating: 4 }, uid);

  expect(await say('vikram', 'prepared')).toEqual({ status: 'done' });
  // First a retry, then a call from an outdated screen, and one for another vendor's lines.
  expect(await say('vikram', 'prepared')).toEqual({ status: 'done' });
  expect(await say('vikram', 'cancelled')).toEqual({ status: 'changed', why: 'lines' });
  expect(await say('farm', 'cancelled')).toEqual({ status: 'changed', why: 'lines' });
  await expect(say('vikram', 'prepared', [{ ...seen(open)[0], missing: -1 }])).rejects.toThrow();
  await expect(say('meera', 'prepared')).rejects.toThrow();

  await expect(rate('meera')).rejects.toThrow();
  await set({ status: 'Delivered' });
  await expect(rate('rahul')).rejects.toThrow();
  await expect(rate('meera', 2)).rejects.toThrow();
  await rate('meera');
  const [own, other] = open.products;
  expect(await shop.read('orders/o1')).toMatchObject({
    products: [
      { ...own, vendorStatus: { id: 'vikram', status: 'prepared', unavailableQty: 1 } },
      { ...other, rating: 4 },
    ],
    vendors: [{ status: 'prepared' }, { status: 'notSet' }],
  });
  const late = {
    ...seen(open, [1])[0],
    seen: { id: 'vikram', status: 'prepared', unavailableQty: 1 },
  };
  // The customer has the products, so their price isn't refunded.
  expect(await say('vikram', 'dispatched', [{ ...late, missing: 3 }])).toMatchObject({
    why: 'Delivered',
  });
  await set({ status: 'Returned' });
  expect(await say('vikram', 'dispatched', [late])).toMatchObject({ why: 'Returned' });
});

/** An agent and a vendor together must not be able to create wallet money from cash that the store never got. */
it.each([
  ['dev', 100],
  ['anita', 150],
])('with cash noted by %s, an unavailable unit leaves %d in the wallet', async (uid, first) => {
  const shop = await openTestStore();
  await shop.db.set('users/vikram', { role: 'vendor' });
  const { products, vendors } = order(['vikram', 'notSet']);
  await shop.order('o1', { products: [{ ...TEA, quantity: 3 }] });
  await shop.call('payments-paymentWithCash', { id: 'o1' }, 'meera');
  const lines = (await shop.read<Order>('orders/o1'))!.products.map((line) => ({
    ...line,
    vendorStatus: products[0]!.vendorStatus,
  }));
  const own = { products: lines, vendors, vendorIds: ['vikram'] };
  await shop.db.update('orders/o1', { ...own, status: 'Dispatched', deliveryAgentId: 'dev' });
  const balance = async () =>
    (await shop.read<{ wallet: { balance: number } }>('users/meera'))!.wallet.balance;
  const cash = { orderDocId: 'o1', hasCome: true };
  expect(await shop.call('orders-noteReceived', cash, uid)).toEqual({ status: 'done' });

  const lack = { orderDocId: 'o1', step: 'notSet', lines: seen({ products: lines }, [1]) };
  expect(await shop.call('orders-setVendorStatus', lack, 'vikram')).toEqual({ status: 'done' });
  expect(await balance()).toBe(first);
  await shop.call('orders-setStatus', { orderDocId: 'o1', status: 'Delivered' }, 'dev');

  // The staff can still confirm the cash after the delivery.
  for (let tries = 0; tries < 2; tries++)
    expect(await shop.call('orders-noteReceived', cash, 'anita')).toEqual({ status: 'done' });
  expect(await balance()).toBe(150);
});
