// What becomes of an order changes what it costs. Its amounts are written here alone, worked out anew each time.
import { roundToCents } from '../../common/money.ts';
import { type LaterChanges, recalculateAmounts } from '../../common/order-amounts.ts';
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { totalHeld } from '../ledger.ts';
import type { Transaction } from '../db.ts';
import type { Order, Payment } from '../records.ts';
import { prepareSettlement } from './settlement.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { type OrderAccount, calculateWorth } from './worth.ts';

/** What changes in the record with this: its amounts, and how it is paid. */
export function amountChanges(
  account: OrderAccount,
  since: Partial<LaterChanges>,
  more: Partial<Order> = {},
): Partial<Order> {
  const { data } = account.order;
  const changes: Partial<Order> = {
    ...recalculateAmounts(data, since),
    ...(since.missing && { unavailable: since.missing }),
    ...more,
  };
  const changed = { ...account, order: { ...account.order, data: { ...data, ...changes } } };
  // What comes to nothing shows what it was paid with.
  if (isCancelledOrRejected(changed.order.data)) return changes;
  if (isOnlyFee(changed)) {
    const extraChargeOnPayment = { ...data.extraChargeOnPayment, charge: 0 };
    return amountChanges(account, { ...since, fee: 0 }, { ...more, extraChargeOnPayment });
  }
  return { ...changes, ...paidWith(changed) };
}

/** Nobody collects the fee for collecting. */
function isOnlyFee(account: OrderAccount): boolean {
  const { extraChargeOnPayment, payment } = account.order.data;
  const fee = extraChargeOnPayment?.charge ?? 0;
  const isOpen = payment?.mode === 'cash' && !payment.completed;
  return isOpen && fee > 0 && toCollect(account) <= fee;
}

const toCollect = (account: OrderAccount): number =>
  roundToCents(calculateWorth(account) - totalHeld(account.ledger));

/** For a transaction that has read the account. What the order is paid too much goes back. */
export async function prepareChange(
  documents: Transaction,
  account: OrderAccount,
  ...change: [since: Partial<LaterChanges>, more?: Partial<Order>]
): Promise<() => void> {
  const changes = amountChanges(account, ...change);
  const order = { ...account.order, data: { ...account.order.data, ...changes } };
  // One that comes to nothing is settled as such, with its goods and its window.
  const money = isCancelledOrRejected(order.data)
    ? undefined
    : await prepareSettlement(documents, { ...account, order });
  return () => {
    documents.update(order.path, { ...changes });
    documents.set(orderLedgerPath(order.id), { ...(money?.write() ?? account.ledger) });
  };
}

/** No part of the payment is larger than what it pays for. */
function paidWith(account: OrderAccount): Partial<Order> {
  const { order, ledger } = account;
  const { payment, totalAmountToPaid: total, walletAmount = 0, cashbackAmount = 0 } = order.data;
  const cashback = Math.min(cashbackAmount, total);
  const parts = {
    cashbackAmount: cashback,
    walletAmount: Math.min(walletAmount, total - cashback),
  };
  if (payment?.mode !== 'cash' || payment.completed) return parts;
  const amount = toCollect(account);
  if (amount > 0)
    return { ...parts, payment: { ...payment, details: { ...payment.details, amount } } };
  const missingWhenPaid = order.data.unavailable;
  return { ...parts, payment: { ...payment, ...paidBefore(ledger) }, missingWhenPaid };
}

/** Nothing is left to collect. */
const paidBefore = ({ mode, online }: OrderLedger): Payment => ({
  completed: true,
  mode: (online && mode) || 'wallet',
  details: null,
  status: 'completed',
});
