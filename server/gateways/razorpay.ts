import { fromSmallest, toSmallest } from '../../common/currency.ts';
import { storeCurrency } from '../records.ts';
import { ask, basic } from './ask.ts';
import type { Provider } from './provider.ts';

interface Payment {
  status: 'created' | 'authorized' | 'captured' | 'refunded' | 'failed';
  amount: number;
  amount_refunded?: number;
  currency: string;
}

export const razorpay: Provider<'id' | 'keySecret'> = {
  reference: 'paymentId',
  keys: ['id', 'keySecret'],
  real({ id, keySecret }) {
    const headers = basic(id, keySecret);
    return {
      async payment(reference, ours) {
        const address = `https://api.razorpay.com/v1/payments/${encodeURIComponent(reference)}`;
        let payment = await ask<Payment>(address, { headers });
        // Not money yet: what nobody captures goes back to the customer.
        if (payment?.status === 'authorized' && payment.currency === ours) {
          const { amount, currency } = payment;
          await ask(`${address}/capture`, { headers, json: { amount, currency } });
          // Refused when somebody was faster.
          payment = await ask<Payment>(address, { headers });
        }
        const { status, amount = 0, amount_refunded = 0, currency = '' } = payment ?? {};
        return {
          paid: status === 'captured',
          amount: fromSmallest(amount - amount_refunded, currency),
          currency,
          raw: { ...payment },
        };
      },
    };
  },
  sandbox: {
    raw: (id, { amount, currency, status }) => ({
      id,
      amount: toSmallest(amount, currency),
      currency,
      status: status === 'paid' ? 'captured' : 'failed',
    }),
    async bill(asked, db) {
      const currency = asked['currency'] ?? (await storeCurrency(db));
      const amount = fromSmallest(Number(asked['amount']), currency);
      return amount > 0 ? { amount, currency } : undefined;
    },
    paid: (paymentId) => ({ paymentId }),
  },
};
