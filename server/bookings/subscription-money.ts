// The money of paid subscriptions. Each delivery is an order of its own, and takes its share along: what becomes of that order
// decides whether the share goes back. What was never delivered goes back when the subscription is removed.
import { rounded } from '../../common/money.ts';
import {
  type Book,
  bookPath,
  calculateRefund,
  heldInAll,
  prepareRefund,
  RETURNED,
} from '../book.ts';
import type { Fields, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { settle } from '../orders/give-back.ts';
import { type Ledger, ledgerPath } from '../orders/ledger.ts';
import { madePart, type Progress, progressOf, readOrderAccount, worthOf } from '../orders/worth.ts';
import type { Subscription } from '../plan.ts';

interface SubscriptionBook extends Book, Progress {
  /** Bought with this order, whose book has the money. */
  order?: string;
  /** What has moved on with its deliveries. */
  onDays?: number;
}

export interface Removed extends Progress {
  user?: { id: string };
}

const readBook = async (documents: Transaction, id: string): Promise<SubscriptionBook> =>
  (await documents.get<SubscriptionBook>(bookPath(`subscriptions/${id}`)))?.data ?? {};

/** What a delivery costs. If it is paid, that moves from where it was paid to the book of the delivery's own order. */
export async function prepareShare(
  documents: Transaction,
  id: string,
  { amountPayable, orderCreated, totalDeliveries }: Subscription,
  isPrepaid: boolean,
): Promise<{ cost: number; moveTo: (order: string) => void }> {
  const own = await readBook(documents, id);
  const account = own.order ? await readOrderAccount(documents, own.order) : undefined;
  const payer = account?.book ?? own;
  const path = own.order ? ledgerPath(own.order) : bookPath(`subscriptions/${id}`);
  // With the discounts of the order that it was bought with.
  const plan = account?.plans.find((one) => one.path === `subscriptions/${id}`);
  const price = plan?.price ?? amountPayable;
  // So that all deliveries together cost what was agreed on, to the cent.
  const upTo = (deliveries: number) => rounded((price * deliveries) / totalDeliveries);
  const cost = rounded(upTo(orderCreated + 1) - upTo(orderCreated));
  const share = heldInAll(payer) - (isPrepaid ? cost : 0);
  const { back, left } = calculateRefund({ ...payer, withAgent: 0 }, share);
  const moved = back.balance + back.cashback;
  const received = rounded((payer.received ?? 0) - (left.received ?? 0));
  const moveTo = (order: string) => {
    const onDays = (payer.onDays ?? 0) + moved;
    if (moved > 0) documents.set(path, { ...payer, ...left, onDays });
    const book = {
      wallet: rounded(back.balance - received),
      cashback: back.cashback,
      // It is paid already, whatever its way to pay is called.
      ...(isPrepaid && { received }),
      ...(received > 0 && own.order && { paidWith: own.order }),
    };
    documents.set(ledgerPath(order), book, { merge: true });
  };
  return { cost, moveTo };
}

/** What removing it would give back. */
export function refundOf(host: Host, id: string): Promise<number> {
  return host.db.transaction(async (documents) => {
    const [found, own] = await Promise.all([
      documents.get<Removed>(`subscriptions/${id}`),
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
      const { back, heldBack } = calculateRefund(account.book, worth);
      return back.balance + back.cashback + heldBack;
    };
    return rounded(due(worthOf({ ...account, plans })) - due(worthOf(account)));
  });
}

/** After it was removed. What it has brought stays paid, also when its order is cancelled later. */
export async function giveBackRest(host: Host, id: string, removed: Removed): Promise<void> {
  const order = await host.db.transaction(async (documents) => {
    const own = await readBook(documents, id);
    if (await documents.get(`subscriptions/${id}`)) return undefined;
    const boughtWith = own.order && (await documents.get<Ledger>(ledgerPath(own.order)));
    const rest = own.order ? undefined : await prepareRest(documents, id, removed, own);
    const book: Fields = { ...(rest?.write() ?? own), ...progressOf(removed) };
    documents.set(bookPath(`subscriptions/${id}`), book);
    // With an order that has come to nothing, all its money has been settled.
    return boughtWith && boughtWith.data.had === undefined ? own.order : undefined;
  });
  if (order) await settle(host, order);
}

/** Of one that was bought alone. */
const prepareRest = (
  documents: Transaction,
  id: string,
  removed: Removed,
  book: SubscriptionBook,
) =>
  prepareRefund(documents, `subscriptions/${id}`, {
    uid: removed.user?.id ?? '',
    book,
    worth: (removed.amountPayable ?? 0) * madePart(removed) - (book.onDays ?? 0),
    message: RETURNED,
  });
