// The money of paid subscriptions. Each delivery is an order of its own, and its share of the money moves to that order's ledger:
// it is refunded if that order is cancelled. The price of all other deliveries is refunded when the subscription is removed.
import { roundToCents } from '../../common/money.ts';
import {
  calculateRefund,
  type Ledger,
  ledgerPath,
  prepareRefund,
  REFUND_NOTE,
  totalHeld,
} from '../ledger.ts';
import type { Fields, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { settleOrder } from '../orders/settlement.ts';
import { type OrderLedger, orderLedgerPath } from '../orders/order-ledger.ts';
import {
  calculateOrderValue,
  deliveredShare,
  pickSubscriptionProgress,
  readOrderWithLedger,
  type SubscriptionProgress,
} from '../orders/order-value.ts';
import type { Subscription } from '../subscription.ts';

interface SubscriptionLedger extends Ledger, SubscriptionProgress {
  /** The order that the subscription was bought with. The money is in that order's ledger. */
  order?: string;
  /** The money that has moved to the ledgers of the subscription's deliveries. */
  onDays?: number;
}

export interface RemovedSubscription extends SubscriptionProgress {
  user?: { id: string };
}

const readSubscriptionLedger = async (
  documents: Transaction,
  id: string,
): Promise<SubscriptionLedger> =>
  (await documents.get<SubscriptionLedger>(ledgerPath(`subscriptions/${id}`)))?.data ?? {};

/**
 * Returns the price of the next delivery. If it has been paid for, `moveTo` moves that money to the ledger of the delivery's
 * order.
 */
export async function prepareDeliveryPayment(
  documents: Transaction,
  id: string,
  { amountPayable, orderCreated, totalDeliveries }: Subscription,
  isPrepaid: boolean,
): Promise<{ cost: number; moveTo: (order: string) => void }> {
  const own = await readSubscriptionLedger(documents, id);
  const account = own.order ? await readOrderWithLedger(documents, own.order) : undefined;
  const payer = account?.ledger ?? own;
  const path = own.order ? orderLedgerPath(own.order) : ledgerPath(`subscriptions/${id}`);
  // This price includes the discounts of the order that the subscription was bought with.
  const plan = account?.plans.find((one) => one.path === `subscriptions/${id}`);
  const price = plan?.price ?? amountPayable;
  // Rounded so that all deliveries together cost exactly what was agreed on.
  const upTo = (deliveries: number) => roundToCents((price * deliveries) / totalDeliveries);
  const cost = roundToCents(upTo(orderCreated + 1) - upTo(orderCreated));
  const share = totalHeld(payer) - (isPrepaid ? cost : 0);
  const { back, left } = calculateRefund({ ...payer, withAgent: 0 }, share);
  const moved = back.balance + back.cashback;
  const received = roundToCents((payer.received ?? 0) - (left.received ?? 0));
  const moveTo = (order: string) => {
    const onDays = (payer.onDays ?? 0) + moved;
    if (moved > 0) documents.set(path, { ...payer, ...left, onDays });
    const ledger = {
      wallet: roundToCents(back.balance - received),
      cashback: back.cashback,
      // Set even if it is 0. Otherwise `addReceivedMoney` would count the delivery's price as cash that has come in addition.
      ...(isPrepaid && { received }),
      ...(moved > 0 && own.order && { paidWith: own.order, prepaid: moved }),
    };
    documents.set(orderLedgerPath(order), ledger, { merge: true });
  };
  return { cost, moveTo };
}

/** Returns what would be refunded if the subscription were removed now. */
export function calculateSubscriptionRefund(host: Host, id: string): Promise<number> {
  return host.db.transaction(async (documents) => {
    const [found, own] = await Promise.all([
      documents.get<RemovedSubscription>(`subscriptions/${id}`),
      readSubscriptionLedger(documents, id),
    ]);
    if (!found) return 0;
    if (!own.order) return (await prepareSubscriptionRefund(documents, id, found.data, own)).amount;
    const account = await readOrderWithLedger(documents, own.order);
    if (!account) return 0;
    const plans = account.plans.map((plan) =>
      plan.path === found.path ? { ...plan, isOver: true } : plan,
    );
    // Subtract what is due even without removing the subscription: some of the order's money may already be held back for a
    // refund.
    const due = (worth: number) => {
      const { back, heldBack } = calculateRefund(account.ledger, worth);
      return back.balance + back.cashback + heldBack;
    };
    return roundToCents(
      due(calculateOrderValue({ ...account, plans })) - due(calculateOrderValue(account)),
    );
  });
}

/**
 * Refunds what a removed subscription hasn't delivered. The ledger keeps how much it has delivered, which stays paid even if its
 * order is cancelled later.
 */
export async function refundSubscription(
  host: Host,
  id: string,
  removed: RemovedSubscription,
): Promise<void> {
  const order = await host.db.transaction(async (documents) => {
    const own = await readSubscriptionLedger(documents, id);
    if (await documents.get(`subscriptions/${id}`)) return undefined;
    const boughtWith = own.order && (await documents.get<OrderLedger>(orderLedgerPath(own.order)));
    const rest = own.order
      ? undefined
      : await prepareSubscriptionRefund(documents, id, removed, own);
    const ledger: Fields = { ...(rest?.write() ?? own), ...pickSubscriptionProgress(removed) };
    documents.set(ledgerPath(`subscriptions/${id}`), ledger);
    // If the order was cancelled or returned before, all its money has been settled, so don't settle it again.
    return boughtWith && boughtWith.data.had === undefined ? own.order : undefined;
  });
  if (order) await settleOrder(host, order);
}

/** Prepares the refund for a subscription that was bought on its own. */
const prepareSubscriptionRefund = (
  documents: Transaction,
  id: string,
  removed: RemovedSubscription,
  ledger: SubscriptionLedger,
) =>
  prepareRefund(documents, `subscriptions/${id}`, {
    uid: removed.user?.id ?? '',
    ledger,
    worth: (removed.amountPayable ?? 0) * deliveredShare(removed) - (ledger.onDays ?? 0),
    message: REFUND_NOTE,
  });
