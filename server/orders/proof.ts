// Whether a payment has really arrived: the gateway itself is asked, never the phone.
import type { Fields } from '../db.ts';
import { isId } from '../functions/arguments.ts';
import type { GatewayName, Host } from '../host.ts';
import { read } from '../records.ts';

export interface Proof {
  mode: GatewayName;
  /** The payment's name at the gateway. */
  ref: string;
  amount: number;
  details: Fields;
}

/** Where each gateway's answer names the payment. */
const REFERENCE: Record<GatewayName, string> = {
  razorpay: 'paymentId',
  paytm: 'ORDERID',
  stripe: 'id',
  paypal: 'id',
  cashfree: 'order_id',
};

export const isGateway = (mode: unknown): mode is GatewayName =>
  typeof mode === 'string' && Object.hasOwn(REFERENCE, mode);

/**
 * Nothing when nobody has paid, or in another currency. Paytm's payments are named by what they are for, which
 * others can guess: there `names` holds what the payment may be called.
 */
export async function proofOf(
  host: Host,
  mode: GatewayName,
  details: Fields,
  names: string[],
): Promise<Proof | undefined> {
  const ref = details[REFERENCE[mode]];
  if (!isId(ref) || (mode === 'paytm' && !names.includes(ref))) return undefined;
  const [payment, { currencyCode = 'INR' }] = await Promise.all([
    host.gateways[mode].payment(ref),
    read<{ currencyCode: string }>(host.db, 'settings/environment'),
  ]);
  const isOurs = payment.currency.toUpperCase() === currencyCode.toUpperCase();
  return payment.paid && isOurs ? { mode, ref, amount: payment.amount, details } : undefined;
}

/** What a document's payment may be called. Phones choose their documents' ids, but plain numbers belong to orders. */
export const namesOf = (id: string | undefined): string[] =>
  id === undefined || /^\d+$/.test(id) ? [] : [id];

/** Where it is noted what a payment was used for, so that it counts once. */
export const refPath = ({ mode, ref }: Pick<Proof, 'mode' | 'ref'>) => `ledgerRefs/${mode}_${ref}`;
