import { roundToCents } from '../../common/money.ts';
import { expectNumber, expectRecord } from '../calls/arguments.ts';
import { expectSignedIn } from '../calls/callers.ts';
import { CallError, type StoreFunction } from '../calls/function.ts';
import type { Gateway, Host } from '../host.ts';
import { readCurrency } from '../records.ts';
import type { GatewayName } from './all.ts';
import { parsePurpose } from './started-payments.ts';

/** Opens an order at a gateway, for the amount that a client sends. */
export async function openOrderFor(
  host: Host,
  name: GatewayName,
  userId: string,
  { amount: asked, purpose }: Record<'amount' | 'purpose', unknown>,
): ReturnType<Gateway['createOrder']> {
  const amount = roundToCents(expectNumber(asked, 'The amount'));
  if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const currency = await readCurrency(host.db);
  return host.gateways[name].createOrder({
    amount,
    currency,
    userId,
    purpose: parsePurpose(purpose),
  });
}

/** Returns the server function for a gateway whose checkout on the phone only needs the id of the order. */
export const openOrder =
  (name: GatewayName): StoreFunction =>
  async (host, argument, caller) => {
    const { uid } = await expectSignedIn(host, caller);
    const { amount, purpose } = expectRecord(argument);
    const { id } = await openOrderFor(host, name, uid, { amount, purpose });
    return { id };
  };
