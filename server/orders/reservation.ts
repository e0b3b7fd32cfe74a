// Reserves what an order needs: its products, a place in a delivery time slot, and one use of its coupon.
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { suppliedLines } from '../../common/supplied-lines.ts';
import { isId } from '../calls/arguments.ts';
import { increment, type Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { isOpenQuotation, type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { deliverySlotOf, prepareSlotChange } from './slots.ts';
import { prepareStock } from './stock.ts';

export interface Reservation {
  missing: Line[];
  take: () => Partial<OrderLedger>;
}

/**
 * Checks whether an order's products are in stock. `take` then reserves them, the time slot and the coupon, and releases what the
 * order had reserved before.
 */
export async function prepareReservation(
  host: Host,
  documents: Transaction,
  order: Order,
  ledger: OrderLedger,
): Promise<Reservation> {
  const couponAt = async (code?: string) =>
    isId(code) ? documents.get(`features/coupons/codes/${code}`) : undefined;
  const [earlier, coupon] = [await couponAt(ledger.coupon), await couponAt(order.couponId)];
  const stock = await prepareStock(documents, suppliedLines(order), ledger.stock);
  const slot = deliverySlotOf(order, host.zone);
  const countInWindow = await prepareSlotChange(documents, ledger.slot, slot);
  return {
    missing: stock.missing,
    take() {
      countInWindow();
      if (coupon?.id !== earlier?.id) {
        if (earlier) documents.update(earlier.path, { usage: increment(-1) });
        if (coupon) documents.update(coupon.path, { usage: increment(1) });
      }
      return { stock: stock.take(), slot: slot ?? null, ...(coupon && { coupon: coupon.id }) };
    },
  };
}

/**
 * Reserves what an order needs if nothing was reserved when it was created: a subscription's delivery, or a quotation that has
 * now been agreed on. Returns false if products are unavailable.
 */
export function reserveOnce(host: Host, id: string): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const [order, ledger] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<OrderLedger>(orderLedgerPath(id)),
    ]);
    if (ledger?.data.stock) return true;
    // A cancelled order would never release what it reserves now.
    if (!order || isCancelledOrRejected(order.data) || isOpenQuotation(order.data)) return false;
    const goods = await prepareReservation(host, documents, order.data, ledger?.data ?? {});
    // The staff have agreed to the quotation, so reserve what there is, even if that isn't enough.
    if (goods.missing.length > 0 && order.data.orderType !== 'quotation') return false;
    documents.set(orderLedgerPath(id), goods.take(), { merge: true });
    documents.update(order.path, { 'metaData.inventoryManaged': true });
    return true;
  });
}
