import { storeCurrency } from '../records.ts';
import { hundredths, type Provider } from './provider.ts';

export const razorpay: Provider = {
  reference: 'paymentId',
  sandbox: {
    raw: (id, { amount, currency, status }) => ({
      id,
      amount: hundredths(amount),
      currency,
      status: status === 'paid' ? 'captured' : 'failed',
    }),
    async bill(asked, db) {
      const amount = Number(asked['amount']) / 100;
      const currency = asked['currency'] ?? (await storeCurrency(db));
      return amount > 0 ? { amount, currency } : undefined;
    },
    paid: (paymentId) => ({ paymentId }),
  },
};
