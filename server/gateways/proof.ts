// Whether a payment has really arrived: the gateway itself is asked, never the phone.
import type { Fields } from '../db.ts';
import { isId } from '../calls/arguments.ts';
import { type GatewayName, providers } from './all.ts';
import type { Provider } from './provider.ts';
import type { Host } from '../host.ts';
import { storeCurrency } from '../records.ts';

export interface Proof {
  mode: GatewayName;
  /** The payment's name at the gateway. */
  ref: string;
  amount: number;
  details: Fields;
}

/**
 * Nothing when nobody has paid, or in another currency. Where others can guess a payment's name, `names` holds
 * what it may be called.
 */
export async function proofOf(
  host: Host,
  mode: GatewayName,
  details: Fields,
  names: string[],
): Promise<Proof | undefined> {
  const { reference, isGuessable }: Provider = providers[mode];
  const ref = details[reference];
  if (!isId(ref) || (isGuessable && !names.includes(ref))) return undefined;
  const currency = await storeCurrency(host.db);
  const payment = await host.gateways[mode].payment(ref, currency);
  const isOurs = payment.currency.toUpperCase() === currency.toUpperCase();
  return payment.paid && isOurs ? { mode, ref, amount: payment.amount, details } : undefined;
}

/** What a document's payment may be called. Phones choose their documents' ids, but plain numbers belong to orders. */
export const namesOf = (id: string | undefined): string[] =>
  id === undefined || /^\d+$/.test(id) ? [] : [id];

/** Where it is noted what a payment was used for, so that it counts once. */
export const refPath = ({ mode, ref }: Pick<Proof, 'mode' | 'ref'>) => `ledgerRefs/${mode}_${ref}`;
