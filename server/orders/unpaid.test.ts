// Orders that wait for their first payment, in stores where customers pay when they order.
import { beforeEach, expect, it } from 'vitest';
import type { Order } from '../records.ts';
import { openTestStore, type TestStore } from '../test-store.ts';

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
});

const order = async (id = 'o1') => (await shop.read<Order>(`orders/${id}`))!;

const transfer = { order: { id: 'o1' }, transfer: { mode: 'upiManual' }, amount: 140 };
const ways: Record<string, () => Promise<unknown>> = {
  'the customer pays by card': () => shop.payOnline(140, { kind: 'orders', id: 'o1' }),
  'the customer chooses cash': () => shop.call('payments-paymentWithCash', { id: 'o1' }, 'meera'),
  'the customer pays by transfer': () => shop.call('payments-payByTransfer', transfer, 'meera'),
  'the staff confirm it': () =>
    shop.call('orders-setStatus', { orderDocId: 'o1', status: 'Confirmed' }, 'anita'),
};

it.each(Object.entries(ways))(
  'gives an order to its vendors and its agent only when %s',
  async (_, confirm) => {
    await shop.db.update('users/meera', { defaultDeliveryAgentId: 'dev' });
    await shop.db.update('products/tea', { vendorId: 'vikram' });
    await shop.order('o1', { autoConfirmOrder: true });
    expect(await order()).toMatchObject({ orderId: 1001, status: 'Pending' });
    expect(await order()).not.toHaveProperty('deliveryAgentId');
    expect(await order()).not.toHaveProperty('vendorIds');
    await confirm();
    await shop.settled();
    expect(await order()).toMatchObject({
      status: 'Confirmed',
      deliveryAgentId: 'dev',
      deliveryStatus: 'notStarted',
      vendorIds: ['vikram'],
    });
  },
);
