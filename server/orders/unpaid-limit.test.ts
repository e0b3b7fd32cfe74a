// What one customer can ask of the store without paying.
import { beforeEach, expect, it } from 'vitest';
import type { PlaceOrderResult } from '../../common/placing.ts';
import { openTestStore, TEA, type TestStore } from '../test-store.ts';

const HOUR = 3_600_000;
const REQUEST = { orderType: 'quotation' };

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
  await shop.db.update('payment/info', { autoConfirmOrder: false });
  await shop.db.update('products/tea', { productQty: '99' });
});

async function place(msgId: string, more: object = {}, uid = 'meera'): Promise<string> {
  const address = { address: '8 Rose Street', pincode: '110001' };
  const sent = { msgId, products: [TEA], address, totalAmountToPaid: 140, ...more };
  const { problem } = await shop.call<PlaceOrderResult>('orders-placeOrder', sent, uid);
  return problem?.reason ?? 'placed';
}

const placeTwenty = (more?: object) =>
  Promise.all(Array.from({ length: 20 }, (_, at) => place(`o${at}`, more)));

const later = (hours: number) => (shop.time = new Date(shop.time.getTime() + hours * HOUR));

it('takes new orders from a regular customer, even if the store never notes that the earlier ones were paid', async () => {
  await placeTwenty();
  for (let at = 0; at < 20; at++)
    await shop.call('payments-paymentWithCash', { id: `o${at}` }, 'meera');
  expect(await place('p1')).toBe('unpaid');
  later(12);
  expect(await place('p1')).toBe('placed');
});

it('limits the unpaid orders of products whose stock the store does not count', async () => {
  await shop.db.update('products/tea', { productQty: '' });
  await placeTwenty();
  expect(await place('p1')).toBe('unpaid');
});

it('limits the quotation requests that the staff have not answered', async () => {
  await placeTwenty(REQUEST);
  expect(await place('p1', REQUEST)).toBe('unpaid');
  // Customers can still change a request, and order something.
  const products = [{ ...TEA, quantity: 3 }];
  expect(await place('o1', { ...REQUEST, products })).toBe('placed');
  expect(await place('p2')).toBe('placed');
  expect(await place('o1', { userId: 'meera', autoConfirmOrder: true }, 'anita')).toBe('placed');
  expect(await place('p1', REQUEST)).toBe('placed');
  expect(await place('p3', REQUEST)).toBe('unpaid');
  later(12);
  expect(await place('p3', REQUEST)).toBe('placed');
});

it('limits the orders that a customer cancels before the store has worked on them', async () => {
  await place('first');
  const placeAndCancel = async (id: string, uid = 'meera') => {
    expect(await place(id)).toBe('placed');
    await shop.call('orders-setStatus', { orderDocId: id, status: 'Cancelled' }, uid);
  };
  await placeAndCancel('o', 'anita');
  for (let at = 0; at < 20; at++) await placeAndCancel(`o${at}`);
  for (const more of [{}, REQUEST]) expect(await place('p2', more)).toBe('unpaid');
  // Earlier orders can still be changed, and the staff can order for the customer.
  const products = [{ ...TEA, quantity: 1 }];
  expect(await place('first', { products })).toBe('placed');
  expect(await place('p2', { userId: 'meera' }, 'anita')).toBe('placed');
});

it('takes no new quotation requests if the store has switched them off, but lets the staff answer', async () => {
  await place('o1', REQUEST);
  await shop.db.update('settings/environment', { RFQFeature: false });
  expect(await place('o2', REQUEST)).toBe('goods');
  expect(await place('o1', { userId: 'meera', ...REQUEST }, 'anita')).toBe('placed');
  expect(await shop.read('orders/o1')).toMatchObject({ totalAmountToPaid: 100 });
});
