// Reserves again what an unpaid order has lost: see "The life of an unpaid order" in `docs/server.md`.
import { hasNothingReserved } from '../../common/order-status.ts';
import type { OrderProblem } from '../../common/placing.ts';
import type { Doc, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { type Line, type Order, readSettings } from '../records.ts';
import { readCurrentDeliveryRules } from './checkout.ts';
import { findCouponUseProblem, hasReachedCouponLimit } from './coupon.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { joinLineNames } from './priced-order.ts';
import { prepareLateReservation, readCoupon } from './reservation.ts';
import { isDeliveryTimeAvailable } from './slots.ts';
import { hasTooManyUnpaidOrders } from './unpaid-limit.ts';

/** Prolongs what an order has reserved until half an hour from now. Call this when its customer begins to pay. */
export const keepReservation = (host: Host, documents: Transaction, id: string): void =>
  documents.set(orderLedgerPath(id), { keptAt: host.now() }, { merge: true });

interface CheckedOrder {
  host: Host;
  documents: Transaction;
  order: Doc<Order>;
  /** The lines that are out of stock. */
  missing: Line[];
}

type Check = (checkedOrder: CheckedOrder) => Promise<OrderProblem | undefined>;

/** Each check returns why an order can't be reserved again. Others may have bought its products since, for example. */
const checks = {
  async closed({ host, order }) {
    const { shopInactive, inactiveMsg } = await readSettings(host.db, 'settings/store');
    // Quotations can be accepted even if the store is closed, because the staff have agreed to supply them.
    const isClosed = shopInactive && order.data.orderType !== 'quotation';
    return isClosed ? { reason: 'closed', text: inactiveMsg } : undefined;
  },
  async goods({ missing }) {
    return missing.length > 0 ? { reason: 'goods', text: joinLineNames(missing) } : undefined;
  },
  async coupon({ host, documents, order: { data, id } }) {
    const coupon = await readCoupon(documents, data.couponId);
    const problem = coupon && (await findCouponUseProblem(host, coupon, { uid: data.userId, id }));
    return problem && { reason: 'coupon', coupon: problem };
  },
  /** Like `coupon`, but ignores how often others have used it. */
  async ownCoupon({ host, documents, order: { data, id } }) {
    const coupon = await readCoupon(documents, data.couponId);
    const isUsedUp =
      coupon && (await hasReachedCouponLimit(host, coupon, { uid: data.userId, id }));
    return isUsedUp ? { reason: 'coupon', coupon: 'already_used' } : undefined;
  },
  async time({ host, documents, order: { data } }) {
    const rules = await readCurrentDeliveryRules(host, data.deliveryOption);
    const isOnTime = await isDeliveryTimeAvailable(host, documents, data, rules);
    return isOnTime ? undefined : { reason: 'time' };
  },
  async unpaid({ host, documents, order: { data, id } }) {
    const hasTooMany = await hasTooManyUnpaidOrders(host, documents, { id, uid: data.userId });
    return hasTooMany ? { reason: 'unpaid' } : undefined;
  },
} satisfies Record<string, Check>;

/** The checks before an order is reserved again. If money has already moved, fewer problems stop the payment. */
const checksByOccasion = {
  /** The customer is about to pay. */
  start: ['closed', 'goods', 'coupon', 'time', 'unpaid'],
  cash: ['goods', 'coupon', 'time', 'unpaid'],
  wallet: ['goods', 'coupon', 'time'],
  /** A gateway has taken the money. */
  online: ['goods', 'coupon'],
  /** The customer has made a transfer outside the app. */
  transfer: ['ownCoupon', 'unpaid'],
  /** The staff sell the order, even if there isn't enough in stock. */
  staff: [],
} satisfies Record<string, (keyof typeof checks)[]>;

/**
 * Prepares to reserve again what an unpaid order needs. `take` does so in the same transaction, and returns what to change in the
 * order's ledger. It is undefined if everything is still reserved, or if there is a `problem`.
 */
export async function prepareRenewal(
  host: Host,
  documents: Transaction,
  order: Doc<Order>,
  occasion: keyof typeof checksByOccasion,
): Promise<{ problem?: OrderProblem; take?: () => Partial<OrderLedger> }> {
  if (!hasNothingReserved(order.data)) return {};
  const { missing, take } = await prepareLateReservation(host, documents, order);
  for (const name of checksByOccasion[occasion]) {
    const problem = await checks[name]({ host, documents, order, missing });
    if (problem) return { problem };
  }
  return { take };
}
