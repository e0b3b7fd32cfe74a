import { rounded } from '../../common/money.ts';
import { number, record } from '../calls/arguments.ts';
import { signedIn } from '../calls/callers.ts';
import { CallError, type StoreFunction } from '../calls/function.ts';
import { storeCurrency } from '../records.ts';
import type { GatewayName } from './all.ts';

/** Opens an order at a provider, for its checkout on the phone. */
export const openOrder =
  (name: GatewayName): StoreFunction =>
  async (host, argument, caller) => {
    const { uid: userId } = await signedIn(host, caller);
    const amount = rounded(number(record(argument)['amount'], 'The amount'));
    if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
    const currency = await storeCurrency(host.db);
    const { id } = await host.gateways[name].createOrder({ amount, currency, userId });
    return { id };
  };
