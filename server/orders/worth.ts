// What the customer gets for an order's money, as the order stands: the store keeps that much, and gives the rest back.
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { lineName } from '../../common/line-name.ts';
import { roundToCents } from '../../common/money.ts';
import type { SubscriptionRecord } from '../../common/records.ts';
import { agreedTermsOf, unitPrices } from '../../common/order-amounts.ts';
import { amountOutsideApp } from '../../common/amount-due.ts';
import { ledgerPath } from '../ledger.ts';
import type { Doc, Transaction } from '../db.ts';
import type { Line, Order } from '../records.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';

/** A subscription that an order has begun. */
export interface StartedSubscription {
  path: string;
  name: string;
  /** What the order has cost for it. */
  price: number;
  /** The part of its deliveries that has been made. */
  made: number;
  /** It brings nothing more. */
  isOver: boolean;
}

export interface OrderAccount {
  order: Doc<Order>;
  /** With the money that the staff have seen. */
  ledger: OrderLedger;
  plans: StartedSubscription[];
}

export function calculateWorth({ order: { data: order }, ledger, plans }: OrderAccount): number {
  if (isCancelledOrRejected(order)) return ledger.had ?? 0;
  return Math.max(0, roundToCents(priceNow(order, ledger) - elsewhere({ ledger, plans })));
}

/** With all days of its subscriptions. What a returned one is worth was agreed with the staff. */
export const priceNow = (order: Order, ledger: OrderLedger): number =>
  order.status === 'Returned'
    ? (ledger.agreed ?? Infinity)
    : order.totalAmountToPaid - (order.stillInTotal ?? 0);

/** What has moved on with the days of subscriptions, and what those that are over didn't bring. */
export const elsewhere = ({
  ledger: { onDays = 0 },
  plans,
}: Pick<OrderAccount, 'ledger' | 'plans'>) =>
  plans
    .filter(({ isOver }) => isOver)
    .reduce((sum, { price, made }) => sum + price * (1 - made), onDays);

/** Nobody but the store's people notes that cash or a transfer has come. */
export function withReceived(ledger: OrderLedger, order: Order): OrderLedger {
  const { completed, mode, received } = order.payment ?? {};
  const hasCome = completed === true && (mode === 'cash' || received === true);
  if (ledger.received !== undefined || !hasCome) return ledger;
  return { ...ledger, received: Math.max(0, roundToCents(amountOutsideApp(order))) };
}

export async function readOrderAccount(
  documents: Transaction,
  id: string,
): Promise<OrderAccount | undefined> {
  const [order, ledger] = await Promise.all([
    documents.get<Order>(`orders/${id}`),
    documents.get<OrderLedger>(orderLedgerPath(id)),
  ]);
  if (!order) return undefined;
  const { paidWith } = ledger?.data ?? {};
  const payer = paidWith ? await documents.get<OrderLedger>(orderLedgerPath(paidWith)) : undefined;
  const { receivedBy = '', withAgent = 0 } = payer?.data ?? {};
  const noted = paidWith && { receivedBy, withAgent };
  const plans = await Promise.all(subscriptionsIn(order).map((plan) => readPlan(documents, plan)));
  return {
    order,
    ledger: withReceived({ ...ledger?.data, ...noted }, order.data),
    plans: plans.filter((plan) => plan !== undefined),
  };
}

/** A subscription that is bought with an order. */
interface BoughtPlan {
  path: string;
  line: Line;
  /** What the store can supply of it, and what that costs with all discounts of the order. */
  units: number;
  price: number;
}

export function subscriptionsIn({ id, data: order }: Doc<Order>): BoughtPlan[] {
  // An order that a subscription has made carries its terms too, but starts none.
  if (order.orderType === 'subscription') return [];
  const worth = unitPrices(agreedTermsOf(order));
  return order.products.flatMap((line, position) => {
    const units = line.quantity - (order.unavailable?.[position] ?? 0);
    if (line.orderType !== 'subscription' || !line.subData || units < 1) return [];
    const price = Math.min(worth({ [position]: units }), order.totalAmountToPaid);
    return [{ path: `subscriptions/${id}-${position}`, line, units, price }];
  });
}

/** What a subscription has brought. When it is removed, the store's book keeps that. */
export type Progress = Partial<
  Pick<SubscriptionRecord<Date>, 'amountPayable' | 'orderCreated' | 'totalDeliveries'>
>;

export const progressOf = ({ amountPayable, orderCreated, totalDeliveries }: Progress) => ({
  amountPayable: amountPayable ?? 0,
  orderCreated: orderCreated ?? 0,
  totalDeliveries: totalDeliveries ?? 1,
});

export const madePart = ({ orderCreated = 0, totalDeliveries = 1 }: Progress): number =>
  Math.min(1, orderCreated / totalDeliveries);

/** A line's part of what the whole order saves. */
export const discountOn = ({ couponDiscount = 0, membershipDiscount = 0 }: Line): number =>
  Math.max(0, couponDiscount + membershipDiscount);

async function readPlan(
  documents: Transaction,
  { path, line, price }: BoughtPlan,
): Promise<StartedSubscription | undefined> {
  const [running, ledger] = await Promise.all([
    documents.get<Progress>(path),
    documents.get<Progress>(ledgerPath(path)),
  ]);
  const progress = running?.data ?? ledger?.data;
  // Not begun; or removed just now, and its book will say what it has brought.
  if (progress?.totalDeliveries === undefined) return undefined;
  return { path, name: lineName(line), price, made: madePart(progress), isOver: !running };
}
