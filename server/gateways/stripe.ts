import { id, number, record } from '../functions/arguments.ts';
import { signedIn } from '../functions/callers.ts';
import { CallError, type StoreFunction } from '../functions/function.ts';
import { storeCurrency } from '../records.ts';
import { hundredths, type Provider } from './provider.ts';

const DECLINED_CARD = '4000000000000002';

/** Charges a card once for each source. */
const payWithStripe: StoreFunction = async (host, argument, caller) => {
  await signedIn(host, caller);
  const asked = record(argument);
  const amount = Math.round(number(asked['amount'], 'The amount'));
  if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const currency = await storeCurrency(host.db);
  const token = id(asked['token'], 'The card');
  const charge = await host.gateways.stripe.charge(token, amount / 100, currency);
  if (!charge.paid) return { status: 'failed' };
  const { status } = charge.raw;
  return { status: 'success', txnRes: { id: charge.id, amount, currency, status } };
};

export const stripe: Provider = {
  reference: 'id',
  functions: { payWithStripe },
  sandbox: {
    raw: (id, { amount, currency, status }) => ({
      id,
      amount: hundredths(amount),
      currency,
      status: status === 'paid' ? 'succeeded' : 'failed',
    }),
    /** A card {number} at `sources`. */
    async call(sandbox, path, body) {
      if (path.join('/') !== 'sources') return undefined;
      const card = typeof body['number'] === 'string' ? body['number'].replace(/\s/g, '') : '';
      if (!/^\d{12,19}$/.test(card)) return { error: { message: 'Your card number is invalid.' } };
      return { source: { id: await sandbox.cardSource(card === DECLINED_CARD) } };
    },
  },
};
