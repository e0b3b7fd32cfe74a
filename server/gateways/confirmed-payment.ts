// Whether a payment has really arrived: the gateway itself is asked, never the phone.
import type { ExtraCharge } from '../../common/money.ts';
import type { Fields } from '../db.ts';
import { isId, isRecord } from '../calls/arguments.ts';
import { CallError } from '../calls/function.ts';
import { type GatewayName, gatewayDefinitions, isGateway } from './all.ts';
import type { GatewayDefinition } from './provider.ts';
import type { Host } from '../host.ts';
import { readCurrency } from '../records.ts';

export interface ConfirmedPayment {
  mode: GatewayName;
  /** The payment's name at the gateway. */
  ref: string;
  amount: number;
  details: Fields;
  /** The store's note of its beginning. */
  begun?: string;
  /** The fee of that moment; null for none. */
  fee?: ExtraCharge | null;
}

/** The provider at which a phone says that it has paid, and what came back from there. */
export function parseClaim(mode: unknown, details: unknown): [mode: GatewayName, details: Fields] {
  if (!isGateway(mode) || !isRecord(details)) {
    throw new CallError('invalid-argument', 'The payment is missing or wrong.');
  }
  return [mode, details];
}

/**
 * Nothing when this customer hasn't paid, or in another currency. Where others can guess a payment's name, `names` holds
 * what it may be called.
 */
export async function findConfirmedPayment(
  host: Host,
  uid: string,
  mode: GatewayName,
  details: Fields,
  names: string[],
): Promise<ConfirmedPayment | undefined> {
  const { reference, isGuessable }: GatewayDefinition = gatewayDefinitions[mode];
  const ref = details[reference];
  if (!isId(ref) || (isGuessable && !names.some((name) => isTryFor(name, ref)))) return undefined;
  const currency = await readCurrency(host.db);
  const payment = await host.gateways[mode].payment(ref, currency);
  const { id = ref, amount, begun } = payment;
  const isOurs = payment.currency.toUpperCase() === currency.toUpperCase();
  const isTheirs = !begun || begun.userId === uid;
  // Of what has gone back to the customer, nothing is left.
  if (!payment.paid || !isOurs || !isTheirs || !(amount > 0)) return undefined;
  const { path, fee } = begun ?? {};
  return { mode, ref: id, amount, details: { ...details, [reference]: id }, begun: path, fee };
}

/** What a document's payment may be called. Phones choose their documents' ids, but plain numbers belong to orders. */
export const possibleReferences = (id: string | undefined): string[] =>
  id === undefined || /^\d+(_|$)/.test(id) ? [] : [id];

/** A provider takes each name once, so that every try has its own. */
const isTryFor = (name: string, ref: string) => ref === name || ref.startsWith(`${name}_`);

/** Where it is noted what a payment was used for, so that it counts once. */
export const paymentUsePath = ({ mode, ref }: Pick<ConfirmedPayment, 'mode' | 'ref'>) =>
  `ledgerRefs/${mode}_${ref}`;
