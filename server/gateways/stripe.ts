import { fromSmallestUnit, toSmallestUnit } from '../../common/currency.ts';
import { expectId, expectNumber, expectRecord } from '../calls/arguments.ts';
import { expectSignedIn } from '../calls/callers.ts';
import { CallError, type StoreFunction } from '../calls/function.ts';
import type { Gateway, GatewayPayment } from '../host.ts';
import { readCurrency } from '../records.ts';
import { callGateway } from './call-gateway.ts';
import { parsePurpose, recordStartedPayment } from './started-payments.ts';
import type { GatewayDefinition } from './provider.ts';

const DECLINED_CARD = '4000000000000002';

/** Charges a card once. If the bank wants the customer to confirm, the phone takes care of that and calls again. */
const payWithStripe: StoreFunction = async (host, argument, caller) => {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const amount = Math.round(expectNumber(asked['amount'], 'The amount'));
  if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const currency = await readCurrency(host.db);
  const token = expectId(asked['token'], 'The card');
  const purpose = parsePurpose(asked['purpose']);
  const charge = await host.gateways.stripe.charge(token, amount / 100, currency, uid, purpose);
  if (charge.secret) return { status: 'open', secret: charge.secret };
  if (!charge.paid) return { status: 'failed' };
  const { status } = charge.raw;
  return { status: 'success', txnRes: { id: charge.id, amount, currency, status } };
};

/** A payment intent, as Stripe returns it. */
interface Intent {
  id: string;
  status: string;
  amount_received: number;
  currency: string;
  client_secret: string;
  latest_charge?: { amount_refunded: number } | null;
}

export const stripe: GatewayDefinition<'publishableKey' | 'keySecret'> = {
  reference: 'id',
  functions: { payWithStripe },
  keys: ['publishableKey', 'keySecret'],
  real({ keySecret }, { db }) {
    const headers = { authorization: `Bearer ${keySecret}`, 'stripe-version': '2024-06-20' };
    const intents = 'https://api.stripe.com/v1/payment_intents';
    const read = (intent: string) =>
      callGateway<Intent>(`${intents}/${encodeURIComponent(intent)}?expand[]=latest_charge`, {
        headers,
      });

    function answerOf(intent?: Intent): GatewayPayment {
      const { status, amount_received = 0, currency = '', latest_charge } = intent ?? {};
      if (status === 'processing') throw new Error(`Stripe still waits for ${intent?.id}.`);
      return {
        paid: status === 'succeeded',
        amount: fromSmallestUnit(amount_received - (latest_charge?.amount_refunded ?? 0), currency),
        currency,
        raw: { status },
      };
    }

    /**
     * Returns the id of the payment for a card. It is stored before anything is charged, so that a retry finds the same payment,
     * even if the price has changed.
     */
    async function intentFor(
      ...[card, amount, currency, userId, purpose]: Parameters<Gateway['charge']>
    ) {
      const path = `cardCharges/${card}`;
      const known = await db.get<{ intent: string }>(path);
      if (known) return known.data.intent;
      const intent = await callGateway<Intent>(intents, {
        headers,
        form: {
          amount: String(toSmallestUnit(amount, currency)),
          currency: currency.toLowerCase(),
          payment_method: card,
          'payment_method_types[]': 'card',
          // Required for some foreign cards.
          description: 'Order',
        },
      });
      if (!intent) return undefined;
      return db.transaction(async (documents) => {
        const first = await documents.get<{ intent: string }>(path);
        if (first) return first.data.intent;
        await recordStartedPayment(documents, { mode: 'stripe', ref: intent.id, userId, purpose });
        documents.set(path, { intent: intent.id });
        return intent.id;
      });
    }

    return {
      async payment(reference) {
        // A phone that doesn't know the payment's id sends that of the card.
        const charged = await db.get<{ intent: string }>(`cardCharges/${reference}`);
        const id = charged?.data.intent ?? reference;
        return { ...answerOf(await read(id)), id, order: id };
      },
      async charge(...asked) {
        const id = await intentFor(...asked);
        if (!id) return { id: '', ...answerOf() };
        let intent = await read(id);
        if (intent?.status === 'requires_confirmation') {
          // Stripe refuses this if the card is declined, or if another call was faster.
          const form = { use_stripe_sdk: 'true' };
          await callGateway(`${intents}/${id}/confirm`, { headers, form });
          intent = await read(id);
        }
        const secret = intent?.status === 'requires_action' ? intent.client_secret : undefined;
        return { id, secret, ...answerOf(intent) };
      },
    };
  },
  sandbox: {
    raw: (id, { amount, currency, status }) => ({
      id,
      amount: toSmallestUnit(amount, currency),
      currency,
      status: status === 'paid' ? 'succeeded' : 'failed',
    }),
    /** Creates an id for a card's `number`, at the path `payment_methods`. */
    async call(sandbox, path, body) {
      if (path.join('/') !== 'payment_methods') return undefined;
      const card = typeof body['number'] === 'string' ? body['number'].replace(/\s/g, '') : '';
      if (!/^\d{12,19}$/.test(card)) return { error: { message: 'Your card number is invalid.' } };
      return { paymentMethod: { id: await sandbox.cardSource(card === DECLINED_CARD) } };
    },
  },
};
