// Checks with the gateway whether a payment was really made, instead of trusting the phone.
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
  /** The payment's id at the gateway. */
  ref: string;
  amount: number;
  details: Fields;
  /** The path of the `StartedPayment` that the server stored when the payment was started. */
  begun?: string;
  /** The payment fee at that time; null if there was none. */
  fee?: ExtraCharge | null;
}

/** Parses what a phone says about a payment: the gateway, and what the gateway's checkout returned. */
export function parseReportedPayment(
  mode: unknown,
  details: unknown,
): [mode: GatewayName, details: Fields] {
  if (!isGateway(mode) || !isRecord(details)) {
    throw new CallError('invalid-argument', 'The payment is missing or wrong.');
  }
  return [mode, details];
}

/**
 * Returns the payment if this customer has made it, in the store's currency. If others can guess the ids of a gateway's payments,
 * the id has to be one of `names`, or begin with one and "_".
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
  // The amount is 0 if everything has been refunded.
  if (!payment.paid || !isOurs || !isTheirs || !(amount > 0)) return undefined;
  const { path, fee } = begun ?? {};
  return { mode, ref: id, amount, details: { ...details, [reference]: id }, begun: path, fee };
}

/**
 * Returns which ids a payment for this document may have. Phones choose the ids of their documents, but plain numbers are
 * reserved for the numbers of orders.
 */
export const possibleReferences = (id: string | undefined): string[] =>
  id === undefined || /^\d+(_|$)/.test(id) ? [] : [id];

/**
 * Whether `ref` is the id of a payment for `name`. Gateways accept each id only once, so each new attempt adds "_" and another
 * ending.
 */
const isTryFor = (name: string, ref: string) => ref === name || ref.startsWith(`${name}_`);

/** Returns where the server stores what a payment was used for, so that it counts only once. */
export const paymentUsePath = ({ mode, ref }: Pick<ConfirmedPayment, 'mode' | 'ref'>) =>
  `ledgerRefs/${mode}_${ref}`;
