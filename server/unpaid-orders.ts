// Releases what unpaid orders have reserved, so that others can buy it. In stores where customers pay when they order, some never
// do.
import { isAwaitingFirstPayment } from '../common/order-status.ts';
import type { Doc } from './db.ts';
import type { Host } from './host.ts';
import type { Order } from './records.ts';
import { forEachLoggingErrors } from './people.ts';
import { CHECKS_AT_ONCE, settleOpenPayments } from './settle-payments.ts';
import { type OrderLedger, orderLedgerPath } from './orders/order-ledger.ts';
import { RESERVATION_MS, prepareReservationRelease } from './orders/reservation.ts';

/**
 * Releases the products, the time slots and the coupons of all orders that have waited too long for their first payment. If a
 * customer pays later, the order gets everything again that is still available.
 */
export async function releaseUnpaidOrders(host: Host): Promise<void> {
  const waiting = await host.db.query<Order>('orders', {
    where: [
      ['autoConfirmOrder', '==', true],
      ['status', '==', 'Pending'],
      ['metaData.inventoryManaged', '==', true],
    ],
  });
  const options = { atOnce: CHECKS_AT_ONCE, task: 'unpaid orders' };
  await forEachLoggingErrors(waiting, host, (order) => releaseIfUnpaid(host, order), options);
}

async function releaseIfUnpaid(host: Host, { id, data: { createdAt, userId } }: Doc<Order>) {
  const path = orderLedgerPath(id);
  const isOver = ({ keptAt = createdAt }: OrderLedger = {}) =>
    host.now().getTime() - keptAt.getTime() >= RESERVATION_MS;
  if (!isOver((await host.db.get<OrderLedger>(path))?.data)) return;
  // The customer may have paid without their phone knowing. If the gateway can't say that now, release the order all the same.
  await settleOpenPayments(host, userId, { id });
  await host.db.transaction(async (documents) => {
    const [order, ledger] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<OrderLedger>(path),
    ]);
    if (!order || !isAwaitingFirstPayment(order.data) || !isOver(ledger?.data)) return;
    const held = ledger?.data ?? {};
    const release = await prepareReservationRelease(documents, order, held);
    documents.set(path, { ...release(held) });
  });
}
