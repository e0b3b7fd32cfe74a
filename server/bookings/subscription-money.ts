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
import type { Doc, Fields, Transaction } from '../db.ts';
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
import { isPrepaid, type Subscription } from '../subscription.ts';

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
  { id, data: subscription }: Doc<Subscription>,
): Promise<{ cost: number; moveTo: (order: string) => void }> {
  const { amountPayable, orderCreated, totalDeliveries } = subscription;
  const subscriptionLedger = await readSubscriptionLedger(documents, id);
  const account = subscriptionLedger.order
    ? await readOrderWithLedger(documents, subscriptionLedger.order)
    : undefined;
  const payingLedger = account?.ledger ?? subscriptionLedger;
  const path = subscriptionLedger.order
    ? orderLedgerPath(subscriptionLedger.order)
    : ledgerPath(`subscriptions/${id}`);
  // This price includes the discounts of the order that the subscription was bought with.
  const plan = account?.plans.find((one) => one.path === `subscriptions/${id}`);
  const price = plan?.price ?? amountPayable;
  // Rounded so that all deliveries together cost exactly what was agreed on.
  const priceUpTo = (deliveries: number) => roundToCents((price * deliveries) / totalDeliveries);
  const cost = roundToCents(priceUpTo(orderCreated + 1) - priceUpTo(orderCreated));
  const keptAmount = totalHeld(payingLedger) - (isPrepaid(subscription) ? cost : 0);
  const { back: refund, left: remainingLedger } = calculateRefund(
    { ...payingLedger, withAgent: 0 },
    keptAmount,
  );
  const movedAmount = refund.balance + refund.cashback;
  const received = roundToCents((payingLedger.received ?? 0) - (remainingLedger.received ?? 0));
  const moveTo = (order: string) => {
    const onDays = (payingLedger.onDays ?? 0) + movedAmount;
    if (movedAmount > 0) documents.set(path, { ...payingLedger, ...remainingLedger, onDays });
    const ledger = {
      wallet: roundToCents(refund.balance - received),
      cashback: refund.cashback,
      // Set even if it is 0. Otherwise `addReceivedMoney` would count the delivery's price as cash that has come in addition.
      ...(isPrepaid(subscription) && { received }),
      ...(movedAmount > 0 &&
        subscriptionLedger.order && { paidWith: subscriptionLedger.order, prepaid: movedAmount }),
    };
    documents.set(orderLedgerPath(order), ledger, { merge: true });
  };
  return { cost, moveTo };
}

/** Returns what would be refunded if the subscription were removed now. */
export function calculateSubscriptionRefund(host: Host, id: string): Promise<number> {
  return host.db.transaction(async (documents) => {
    const [subscription, subscriptionLedger] = await Promise.all([
      documents.get<RemovedSubscription>(`subscriptions/${id}`),
      readSubscriptionLedger(documents, id),
    ]);
    if (!subscription) return 0;
    if (!subscriptionLedger.order)
      return (await prepareSubscriptionRefund(documents, id, subscription.data, subscriptionLedger))
        .amount;
    const account = await readOrderWithLedger(documents, subscriptionLedger.order);
    if (!account) return 0;
    const plans = account.plans.map((plan) =>
      plan.path === subscription.path ? { ...plan, isOver: true } : plan,
    );
    // Subtract what is due even without removing the subscription: some of the order's money may already be held back for a
    // refund.
    const calculateDue = (worth: number) => {
      const { back: refund, heldBack } = calculateRefund(account.ledger, worth);
      return refund.balance + refund.cashback + heldBack;
    };
    return roundToCents(
      calculateDue(calculateOrderValue({ ...account, plans })) -
        calculateDue(calculateOrderValue(account)),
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
  removedSubscription: RemovedSubscription,
): Promise<void> {
  const order = await host.db.transaction(async (documents) => {
    const subscriptionLedger = await readSubscriptionLedger(documents, id);
    if (await documents.get(`subscriptions/${id}`)) return undefined;
    const orderLedger =
      subscriptionLedger.order &&
      (await documents.get<OrderLedger>(orderLedgerPath(subscriptionLedger.order)));
    const refund = subscriptionLedger.order
      ? undefined
      : await prepareSubscriptionRefund(documents, id, removedSubscription, subscriptionLedger);
    const ledger: Fields = {
      ...(refund?.write() ?? subscriptionLedger),
      ...pickSubscriptionProgress(removedSubscription),
    };
    documents.set(ledgerPath(`subscriptions/${id}`), ledger);
    // If the order was cancelled or returned before, all its money has been settled, so don't settle it again.
    return orderLedger && orderLedger.data.had === undefined ? subscriptionLedger.order : undefined;
  });
  if (order) await settleOrder(host, order);
}

/** Prepares the refund for a subscription that was bought on its own. */
const prepareSubscriptionRefund = (
  documents: Transaction,
  id: string,
  removedSubscription: RemovedSubscription,
  ledger: SubscriptionLedger,
) =>
  prepareRefund(documents, `subscriptions/${id}`, {
    uid: removedSubscription.user?.id ?? '',
    ledger,
    worth:
      (removedSubscription.amountPayable ?? 0) * deliveredShare(removedSubscription) -
      (ledger.onDays ?? 0),
    message: REFUND_NOTE,
  });
