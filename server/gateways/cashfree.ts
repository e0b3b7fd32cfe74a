import { id, number, record } from '../functions/arguments.ts';
import { owner, signedIn } from '../functions/callers.ts';
import { CallError, type StoreFunction } from '../functions/function.ts';
import { storeCurrency } from '../records.ts';
import type { Provider } from './provider.ts';

const createOrderCashfree: StoreFunction = async (host, argument, caller) => {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['userId']);
  const amount = number(asked['orderAmnt'], 'The amount');
  if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const currency = await storeCurrency(host.db);
  const { id: order_id, page } = await host.gateways.cashfree.createOrder(amount, currency, uid);
  return { payment_link: page, order_id };
};

const getOrderDetailsCashfree: StoreFunction = async (host, argument, caller) => {
  await signedIn(host, caller);
  const reference = id(record(argument)['cashfreeOrderId'], 'The order');
  const { raw } = await host.gateways.cashfree.payment(reference);
  const { order_status, cf_order_id, created_at, order_id, order_amount } = raw;
  return { order_status, cf_order_id, created_at, order_id, order_amount };
};

export const cashfree: Provider = {
  reference: 'order_id',
  functions: { createOrderCashfree, getOrderDetailsCashfree },
  sandbox: {
    raw: (id, { amount, status, createdAt }) => ({
      order_id: id,
      cf_order_id: `cf_sandbox_${id}`,
      order_status: status === 'paid' ? 'PAID' : 'ACTIVE',
      order_amount: amount,
      created_at: createdAt.toISOString(),
    }),
    isSilent: true,
  },
};
