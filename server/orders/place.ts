// A cash order of a store that confirms by itself: phones send it whole, and here it is written.
import { type Fields, increment } from '../db.ts';
import { amount, id as idIn, isId, isRecord, lines, text } from '../functions/arguments.ts';
import type { Host } from '../host.ts';
import type { Order, User } from '../records.ts';
import { prepareMoves, walletOf } from '../wallet.ts';
import { amountsOf } from './amounts.ts';
import { fairTotal } from './fair-total.ts';
import { ledgerPath } from './ledger.ts';
import { choiceOf, type PayAnswer, walletMoves } from './pay.ts';
import { allowsCash, payRules } from './pay-rules.ts';
import { orderChanges, schedule } from './payment-record.ts';
import { prepareStock } from './stock.ts';

/** What only the store writes, or what the phone adds when it has stored its pictures. */
const NOT_TAKEN_OVER = [
  'id',
  'orderDocId',
  'listOfCommentImages',
  'deliveryAgentId',
  'deliveryStatus',
  'deliveryVerification',
  'timeline',
  'invoice',
  'creditNote',
  'vendors',
  'vendorIds',
  'partialPayment',
  'unavailable',
  'unavailablePrice',
];

/** Whether an order that isn't written yet can be sold at its total: terms may have changed since the checkout. */
export async function isSoldAt(host: Host, uid: string, sent: Partial<Order>): Promise<boolean> {
  const order = orderFrom(host, uid, sent);
  const id = idIn(sent.msgId, 'The message id');
  // It stands already: the phone has missed the answer.
  if (await host.db.get(`orders/${id}`)) return true;
  const least = await fairTotal(host, { id, data: order }, false);
  return least !== undefined && order.totalAmountToPaid >= least - 0.01;
}

export async function placeCashOrder(
  host: Host,
  uid: string,
  sent: Partial<Order>,
): Promise<PayAnswer & { orderDocId?: string }> {
  // The message's id is the order's too, so a second tap finds the order of the first.
  const id = idIn(sent.msgId, 'The message id');
  const path = `orders/${id}`;
  const order = orderFrom(host, uid, sent);
  const { couponId } = order;
  const [rules, cashAllowed] = await Promise.all([payRules(host, 'cash'), allowsCash(host, order)]);
  return host.db.transaction(async (documents) => {
    const [known, user, coupon] = await Promise.all([
      documents.get<Order>(path),
      documents.get<User>(`users/${uid}`),
      couponId ? documents.get(`features/coupons/codes/${couponId}`) : undefined,
    ]);
    if (known) {
      return known.data.userId === uid
        ? { status: 'success', orderDocId: id }
        : { status: 'failed' };
    }
    // Priced only here: of two orders with one coupon, the second runs again and finds it used.
    const least = await fairTotal(host, { id, data: order }, false);
    const amounts = amountsOf(order, {}, walletOf(user?.data), choiceOf(sent), rules);
    if (!amounts || !cashAllowed || least === undefined || !(amounts.price >= least - 0.01)) {
      return { status: 'failed' };
    }
    const stock = await prepareStock(documents, order.products);
    const wallet = await prepareMoves(documents, uid, walletMoves(id, amounts, {}));
    if (!stock.enough || !wallet.covered) return { status: 'failed' };
    wallet.write();
    if (coupon) documents.update(coupon.path, { usage: increment(1) });
    documents.set(path, {
      ...order,
      ...orderChanges(order, amounts, sent, 'cash'),
      metaData: { ...order.metaData, inventoryManaged: true },
    });
    documents.set(ledgerPath(id), {
      wallet: amounts.walletAmount,
      cashback: amounts.cashbackAmount,
      ...(coupon && { coupon: coupon.id }),
      isPriced: true,
      stock: stock.take(),
      byStaff: false,
    });
    return { status: 'success', orderDocId: id };
  });
}

function orderFrom(host: Host, uid: string, sent: Partial<Order> & Fields): Order {
  const fields = Object.fromEntries(
    Object.entries(sent).filter(([name]) => !NOT_TAKEN_OVER.includes(name)),
  );
  for (const address of [sent.address, sent.billingAddress]) {
    text(JSON.stringify(address ?? ''), 'The address', 5000);
  }
  const uploads = isRecord(sent['uploadedDoc']) ? sent['uploadedDoc'] : { name: '' };
  return {
    ...(withTimes(fields) as Partial<Order>),
    products: lines(sent.products).map((line) => withTimes(line) as typeof line),
    totalAmountToPaid: amount(sent.totalAmountToPaid ?? 0, 'The total'),
    couponId: isId(sent.couponId) ? sent.couponId : '',
    uploadedDoc: { ...uploads, uploads: [] },
    ...schedule(sent),
    userId: uid,
    userName: text(sent.userName ?? '', 'The name', 5000),
    orderId: null,
    createdAt: host.now(),
    autoConfirmOrder: true,
    status: 'Pending',
  } as Order;
}

/** The database's times travel as a record of seconds. */
function withTimes(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withTimes);
  if (!isRecord(value)) return value;
  const { seconds, nanoseconds } = value;
  if (typeof seconds === 'number' && typeof nanoseconds === 'number') {
    return new Date(seconds * 1000 + nanoseconds / 1_000_000);
  }
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, withTimes(item)]));
}
