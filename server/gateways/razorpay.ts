import { fromSmallestUnit, toSmallestUnit } from '../../common/currency.ts';
import { readCurrency } from '../records.ts';
import { basicAuth, callGateway } from './call-gateway.ts';
import { openOrder } from './open-order.ts';
import type { GatewayDefinition } from './provider.ts';

interface Payment {
  id: string;
  order_id?: string;
  status: 'created' | 'authorized' | 'captured' | 'refunded' | 'failed';
  amount: number;
  amount_refunded?: number;
  currency: string;
}

export const razorpay: GatewayDefinition<'id' | 'keySecret'> = {
  reference: 'paymentId',
  functions: { createOrderRazorpay: openOrder('razorpay') },
  keys: ['id', 'keySecret'],
  real({ id, keySecret }) {
    const headers = basicAuth(id, keySecret);
    const api = 'https://api.razorpay.com/v1';

    /** Finds a payment by its id or, if the phone doesn't know that, by the id of its order. */
    async function find(reference: string): Promise<Payment | undefined> {
      const name = encodeURIComponent(reference);
      if (!reference.startsWith('order_')) {
        return callGateway<Payment>(`${api}/payments/${name}`, { headers });
      }
      const tries = await callGateway<{ items: Payment[] }>(`${api}/orders/${name}/payments`, {
        headers,
      });
      const withStatus = (wanted: string) => tries?.items.find(({ status }) => status === wanted);
      return withStatus('captured') ?? withStatus('authorized');
    }

    return {
      // Payments without an order can't be kept: Razorpay refunds them.
      async createOrder({ amount, currency }) {
        const json = { amount: toSmallestUnit(amount, currency), currency };
        const order = await callGateway<{ id: string }>(`${api}/orders`, { headers, json });
        if (!order) throw new Error(`Razorpay takes no ${amount} ${currency}.`);
        return { id: order.id };
      },
      async payment(reference, ours) {
        let payment = await find(reference);
        // The payment still has to be captured. Otherwise the customer gets the money back.
        if (payment?.status === 'authorized' && payment.currency === ours) {
          const { id, amount, currency } = payment;
          await callGateway(`${api}/payments/${id}/capture`, {
            headers,
            json: { amount, currency },
          });
          // Read the payment again: Razorpay refuses the capture if another call was faster.
          payment = await find(id);
        }
        const { status, amount = 0, amount_refunded = 0, currency = '' } = payment ?? {};
        return {
          paid: status === 'captured',
          amount: fromSmallestUnit(amount - amount_refunded, currency),
          currency,
          raw: { ...payment },
          id: payment?.id,
          order: payment?.order_id,
        };
      },
    };
  },
  sandbox: {
    raw: (id, { amount, currency, status }) => ({
      id,
      amount: toSmallestUnit(amount, currency),
      currency,
      status: status === 'paid' ? 'captured' : 'failed',
    }),
    async bill(asked, db) {
      const currency = asked['currency'] ?? (await readCurrency(db));
      const amount = fromSmallestUnit(Number(asked['amount']), currency);
      return amount > 0 ? { amount, currency } : undefined;
    },
    paid: (paymentId) => ({ paymentId }),
  },
};
