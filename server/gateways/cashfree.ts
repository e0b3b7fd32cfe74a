import { roundToCents } from '../../common/money.ts';
import { expectId, expectRecord } from '../calls/arguments.ts';
import { expectSelf, expectSignedIn } from '../calls/callers.ts';
import type { StoreFunction } from '../calls/function.ts';
import { readCurrency, readFields, type User } from '../records.ts';
import { callGateway } from './call-gateway.ts';
import { openOrderFor } from './open-order.ts';
import type { GatewayDefinition } from './provider.ts';

const createOrderCashfree: StoreFunction = async (host, argument, caller) => {
  const asked = expectRecord(argument);
  const { uid } = await expectSelf(host, caller, asked['userId']);
  const { orderAmnt: amount, purpose } = asked;
  const order = await openOrderFor(host, 'cashfree', uid, { amount, purpose });
  return { payment_link: order.page, order_id: order.id };
};

const getOrderDetailsCashfree: StoreFunction = async (host, argument, caller) => {
  await expectSignedIn(host, caller);
  const reference = expectId(expectRecord(argument)['cashfreeOrderId'], 'The order');
  const { raw } = await host.gateways.cashfree.payment(reference, await readCurrency(host.db));
  const { order_status, cf_order_id, created_at, order_id, order_amount } = raw;
  return { order_status, cf_order_id, created_at, order_id, order_amount };
};

const DAY = 24 * 3_600_000;

interface Order {
  order_id: string;
  order_status: string;
  order_amount: number;
  order_currency: string;
  payment_session_id: string;
}

interface Refund {
  refund_amount: number;
  refund_status: 'SUCCESS' | 'PENDING' | 'ONHOLD' | 'CANCELLED' | 'FAILED';
}

export const cashfree: GatewayDefinition<'appId' | 'keySecret'> = {
  reference: 'order_id',
  functions: { createOrderCashfree, getOrderDetailsCashfree },
  keys: ['appId', 'keySecret'],
  real({ appId, keySecret }, { db, publicAddress }) {
    const mode = appId.startsWith('TEST') ? 'sandbox' : 'production';
    const host = mode === 'sandbox' ? 'sandbox.cashfree.com' : 'api.cashfree.com';
    const orders = `https://${host}/pg/orders`;
    const headers = {
      'x-api-version': '2023-08-01',
      'x-client-id': appId,
      'x-client-secret': keySecret,
    };
    return {
      async createOrder({ amount, currency, userId }) {
        const { phoneNo } = await readFields<User>(db, `users/${userId}`);
        const json = {
          order_amount: amount,
          order_currency: currency,
          // By default, the order could be paid for a month, long after the server has stopped checking it.
          order_expiry_time: new Date(Date.now() + DAY).toISOString(),
          customer_details: { customer_id: userId, customer_phone: phoneNo },
          // Cashfree replaces `{order_id}`.
          order_meta: { return_url: `${publicAddress}/thankyou?order_id={order_id}` },
        };
        const order = await callGateway<Order>(orders, { headers, json });
        if (!order) throw new Error(`Cashfree takes no ${amount} ${currency}.`);
        // Cashfree has no URL for a payment, only a script that leads there. A page of the app runs it.
        const session = new URLSearchParams({ mode, session: order.payment_session_id });
        const page = `${publicAddress}/assets/pay/cashfree.html?${session.toString()}`;
        return { id: order.order_id, page };
      },
      async payment(reference) {
        const address = `${orders}/${encodeURIComponent(reference)}`;
        const order = await callGateway<Order>(address, { headers });
        const paid = order?.order_status === 'PAID';
        // The status stays "PAID" after a refund.
        const refunds =
          (paid && (await callGateway<Refund[]>(`${address}/refunds`, { headers }))) || [];
        const returned = refunds
          .filter(({ refund_status }) => !['CANCELLED', 'FAILED'].includes(refund_status))
          .reduce((sum, { refund_amount }) => sum + refund_amount, 0);
        return {
          paid,
          amount: roundToCents((order?.order_amount ?? 0) - returned),
          currency: order?.order_currency ?? '',
          raw: { ...order },
        };
      },
    };
  },
  sandbox: {
    raw: (id, { amount, status, createdAt }) => ({
      order_id: id,
      cf_order_id: `cf_sandbox_${id}`,
      order_status: status === 'paid' ? 'PAID' : 'ACTIVE',
      order_amount: amount,
      created_at: createdAt.toISOString(),
    }),
    isSilent: true,
  },
};
