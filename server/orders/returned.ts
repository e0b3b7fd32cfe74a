// Handles returned orders: the staff decide how much of the money is refunded.
import { lineName } from '../../common/line-name.ts';
import { roundToCents } from '../../common/money.ts';
import type { RefundLimits } from '../../common/order-steps.ts';
import { isSubscriptionOrMembership } from '../../common/available-lines.ts';
import { prepareRefund, totalHeld } from '../ledger.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import { prepareEndOfSubscriptions } from './subscriptions-and-membership.ts';
import { refundFields } from './settlement.ts';
import { orderLedgerPath } from './order-ledger.ts';
import {
  type OrderWithLedger,
  calculateOrderValue,
  calculateSubscriptionSettlements,
  readOrderWithLedger,
} from './order-value.ts';

/**
 * Marks an order as returned, and refunds the amount. Returns false if the order can't be returned, or this amount can't be
 * refunded.
 */
export async function returnOrder(host: Host, id: string, refund: number): Promise<boolean> {
  const isReturned = await recordReturn(host, id, refund);
  if (isReturned) await sendOrderMessage(host, id, 'Returned');
  return isReturned;
}

/**
 * Returns what can be refunded. Subscriptions and the membership keep running only if enough money is left to pay for them;
 * otherwise they end, and only a full refund is possible.
 */
export function calculateRefundLimits({ order, ledger, plans }: OrderWithLedger): RefundLimits {
  // Leave out the refund that is held back, because the customer will get it anyway.
  const amount = roundToCents(totalHeld(ledger) - (order.data.heldBack?.amount ?? 0));
  const runningPlans = plans
    .filter(({ isOver, made }) => !isOver && made < 1)
    .map(({ name, price, made }) => ({ name, price: price * (1 - made) }));
  const membershipLine = order.data.products.findLast((line) => line.orderType === 'membership');
  if (ledger.membership)
    runningPlans.push({ name: lineName(membershipLine!), price: ledger.membership.price });
  const amountLeft = roundToCents(runningPlans.reduce((rest, { price }) => rest - price, amount));
  // If no other products were ordered, only fees are left. They aren't refunded as long as the subscriptions and the membership go
  // on. If the other products were unavailable, the staff can refund the fees.
  const isOnlyPlans =
    runningPlans.length > 0 && order.data.products.every(isSubscriptionOrMembership);
  const goods = isOnlyPlans ? Math.min(0, amountLeft) : amountLeft;
  return { amount, goods, ends: runningPlans.map(({ name }) => name) };
}

const recordReturn = (host: Host, id: string, refund: number): Promise<boolean> =>
  host.db.transaction(async (documents) => {
    const orderWithLedger = await readOrderWithLedger(documents, id);
    if (!orderWithLedger) return false;
    const { order, ledger } = orderWithLedger;
    const { orderId, status, userId: uid } = order.data;
    // This is a retry: the first response got lost.
    if (status === 'Returned') return roundToCents(refund - (ledger.returned ?? 0)) === 0;
    if (!['Dispatched', 'Delivered'].includes(status)) return false;
    const { amount, goods } = calculateRefundLimits(orderWithLedger);
    const isEnd = refund > goods;
    if (isEnd && refund > 0 && refund !== amount) return false;
    const subscriptionEnd = isEnd
      ? await prepareEndOfSubscriptions(documents, host, orderWithLedger, true)
      : undefined;
    const walletRefund = await prepareRefund(documents, order.path, {
      uid,
      // Refund the money even if only an agent has noted the cash, because the staff are responsible for the amount that they
      // name. Refunds that were held back before still wait until the staff confirm the cash.
      ledger: { ...ledger, withAgent: 0 },
      worth: totalHeld(ledger) - refund,
      message: `Refund of order ${orderId}`,
    });
    if (refund > 0 && walletRefund.amount === 0) return false;

    subscriptionEnd?.write();
    documents.update(order.path, {
      status: 'Returned',
      ...refundFields(order.data, walletRefund.amount),
    });
    const plans = orderWithLedger.plans.map((plan) => ({ ...plan, isOver: plan.isOver || isEnd }));
    // The store may hold more than the order is worth, if an earlier refund is only just being made.
    const keptAmount = Math.max(0, Math.min(amount, calculateOrderValue(orderWithLedger)) - refund);
    documents.set(orderLedgerPath(id), {
      ...walletRefund.write(),
      ...subscriptionEnd?.ledger,
      withAgent: ledger.withAgent ?? 0,
      returned: refund,
      // The order's price from now on. Money above it is refunded, such as a transfer that arrives later, or the price of what a
      // subscription doesn't deliver.
      agreed: roundToCents(
        keptAmount + calculateSubscriptionSettlements({ ...orderWithLedger, plans }),
      ),
    });
    return true;
  });
