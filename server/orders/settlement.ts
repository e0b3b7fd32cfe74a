// Refunds what customers have paid and don't get, whatever happens to their order.
import { roundToCents } from '../../common/money.ts';
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { prepareRefund } from '../ledger.ts';
import type { Fields, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { prepareEndOfSubscriptions } from './subscriptions-and-membership.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { prepareReservationRelease } from './reservation.ts';
import { type OrderWithLedger, calculateOrderValue, readOrderWithLedger } from './order-value.ts';

/** Returns the fields in which the customer sees how much was refunded. */
export const refundFields = ({ payment }: Order, amount: number): Fields =>
  amount > 0 ? { 'payment.returned': roundToCents((payment?.returned ?? 0) + amount) } : {};

/**
 * Prepares the refund for a transaction that changes the order. `write` returns the new ledger, and notes in the order what was
 * refunded and what is held back.
 */
export async function prepareSettlement(
  documents: Transaction,
  orderWithLedger: OrderWithLedger,
): Promise<{ amount: number; heldBack: number; isNew: boolean; write: () => OrderLedger }> {
  const { order, ledger } = orderWithLedger;
  const { orderId, userId: uid, heldBack: heldBackBefore } = order.data;
  const message = isCancelledOrRejected(order.data)
    ? `Order ${orderId} cancelled`
    : `Refund of order ${orderId}`;
  const worth = calculateOrderValue(orderWithLedger);
  const walletRefund = await prepareRefund(documents, order.path, { uid, ledger, worth, message });
  const { heldBack: amount } = walletRefund;
  const { paidWith = order.id, receivedBy: agentId = '', withAgent: cash = 0 } = ledger;
  const orderChanges: Fields = {
    ...(amount !== (heldBackBefore?.amount ?? 0) && {
      heldBack: amount > 0 ? { amount, cash, agentId, paidWith } : null,
    }),
    ...refundFields(order.data, walletRefund.amount),
  };
  const isNew = Object.keys(orderChanges).length > 0;
  return {
    ...walletRefund,
    isNew,
    write() {
      if (isNew) documents.update(order.path, orderChanges);
      return walletRefund.write();
    },
  };
}

/**
 * Refunds what is due after a change of the order. If it was cancelled or rejected, also releases its stock, its time slot and
 * its coupon.
 */
export async function settleOrder(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const orderWithLedger = await readOrderWithLedger(documents, id);
    if (!orderWithLedger) return;
    const { order } = orderWithLedger;
    const isOver = isCancelledOrRejected(order.data);
    const subscriptionEnd = isOver
      ? await prepareEndOfSubscriptions(documents, host, orderWithLedger)
      : undefined;
    const ledger = { ...orderWithLedger.ledger, ...subscriptionEnd?.ledger };
    const settlement = await prepareSettlement(documents, { ...orderWithLedger, ledger });
    const hasReservation = ledger.stock ?? ledger.slot ?? ledger.coupon;
    const release =
      isOver && hasReservation
        ? await prepareReservationRelease(documents, order, ledger)
        : undefined;
    if (!subscriptionEnd && !settlement.isNew && !release) return;

    subscriptionEnd?.write();
    const keptAmount = roundToCents((ledger.had ?? 0) + (ledger.onDays ?? 0));
    if (subscriptionEnd && keptAmount > 0) documents.update(order.path, { keptAmount });
    const newLedger = settlement.write();
    documents.set(orderLedgerPath(id), { ...(release?.(newLedger) ?? newLedger) });
  });
}
