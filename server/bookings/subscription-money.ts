// The money of paid subscriptions. Each delivery is an order of its own, and takes its share along: what becomes of that order
// decides whether the share goes back. What was never delivered goes back when the subscription is removed.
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
  calculateWorth,
  madePart,
  type Progress,
  progressOf,
  readOrderAccount,
} from '../orders/worth.ts';
import type { Subscription } from '../subscription.ts';

interface SubscriptionBook extends Ledger, Progress {
  /** Bought with this order, whose book has the money. */
  order?: string;
  /** What has moved on with its deliveries. */
  onDays?: number;
}

export interface RemovedSubscription extends Progress {
  user?: { id: string };
}

const readBook = async (documents: Transaction, id: string): Promise<SubscriptionBook> =>
  (await documents.get<SubscriptionBook>(ledgerPath(`subscriptions/${id}`)))?.data ?? {};

/** What a delivery costs. If it is paid, that moves from where it was paid to the book of the delivery's own order. */
export async function prepareDeliveryPayment(
  documents: Transaction,
  id: string,
  { amountPayable, orderCreated, totalDeliveries }: Subscription,
  isPrepaid: boolean,
): Promise<{ cost: number; moveTo: (order: string) => void }> {
  const own = await readBook(documents, id);
  const account = own.order ? await readOrderAccount(documents, own.order) : undefined;
  const payer = account?.ledger ?? own;
  const path = own.order ? orderLedgerPath(own.order) : ledgerPath(`subscriptions/${id}`);
  // With the discounts of the order that it was bought with.
  const plan = account?.plans.find((one) => one.path === `subscriptions/${id}`);
  const price = plan?.price ?? amountPayable;
  // So that all deliveries together cost what was agreed on, to the cent.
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
      // It is paid already, whatever its way to pay is called.
      ...(isPrepaid && { received }),
      ...(received > 0 && own.order && { paidWith: own.order }),
    };
    documents.set(orderLedgerPath(order), ledger, { merge: true });
  };
  return { cost, moveTo };
}

/** What removing it would give back. */
export function subscriptionRefund(host: Host, id: string): Promise<number> {
  return host.db.transaction(async (documents) => {
    const [found, own] = await Promise.all([
      documents.get<RemovedSubscription>(`subscriptions/${id}`),
      readBook(documents, id),
    ]);
    if (!found) return 0;
    if (!own.order) return (await prepareRest(documents, id, found.data, own)).amount;
    const account = await readOrderAccount(documents, own.order);
    if (!account) return 0;
    const plans = account.plans.map((plan) =>
      plan.path === found.path ? { ...plan, isOver: true } : plan,
    );
    // Other money may be held back already.
    const due = (worth: number) => {
      const { back, heldBack } = calculateRefund(account.ledger, worth);
      return back.balance + back.cashback + heldBack;
    };
    return roundToCents(due(calculateWorth({ ...account, plans })) - due(calculateWorth(account)));
  });
}

/** After it was removed. What it has brought stays paid, also when its order is cancelled later. */
export async function refundSubscription(
  host: Host,
  id: string,
  removed: RemovedSubscription,
): Promise<void> {
  const order = await host.db.transaction(async (documents) => {
    const own = await readBook(documents, id);
    if (await documents.get(`subscriptions/${id}`)) return undefined;
    const boughtWith = own.order && (await documents.get<OrderLedger>(orderLedgerPath(own.order)));
    const rest = own.order ? undefined : await prepareRest(documents, id, removed, own);
    const ledger: Fields = { ...(rest?.write() ?? own), ...progressOf(removed) };
    documents.set(ledgerPath(`subscriptions/${id}`), ledger);
    // With an order that has come to nothing, all its money has been settled.
    return boughtWith && boughtWith.data.had === undefined ? own.order : undefined;
  });
  if (order) await settleOrder(host, order);
}

/** Of one that was bought alone. */
const prepareRest = (
  documents: Transaction,
  id: string,
  removed: RemovedSubscription,
  ledger: SubscriptionBook,
) =>
  prepareRefund(documents, `subscriptions/${id}`, {
    uid: removed.user?.id ?? '',
    ledger,
    worth: (removed.amountPayable ?? 0) * madePart(removed) - (ledger.onDays ?? 0),
    message: REFUND_NOTE,
  });
