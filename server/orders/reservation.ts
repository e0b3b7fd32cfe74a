// What an order takes from the store: its goods, its place in a delivery window, and one use of its coupon.
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { suppliedLines } from '../../common/supplied-lines.ts';
import { isId } from '../calls/arguments.ts';
import { increment, type Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { isPriceRequest, type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { deliverySlotOf, prepareSlotChange } from './slots.ts';
import { prepareStock } from './stock.ts';

export interface Reservation {
  missing: Line[];
  take: () => Partial<OrderLedger>;
}

/** Looks at all that the order needs, which `take` then gives it; what its book says that it has already goes back first. */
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
 * For orders that took nothing when they were written: a day of a subscription, and a request for a price that is agreed on by
 * now. False when goods are missing.
 */
export function reserveOnce(host: Host, id: string): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const [order, ledger] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<OrderLedger>(orderLedgerPath(id)),
    ]);
    if (ledger?.data.stock) return true;
    // One that is over gives nothing back any more.
    if (!order || isCancelledOrRejected(order.data) || isPriceRequest(order.data)) return false;
    const goods = await prepareReservation(host, documents, order.data, ledger?.data ?? {});
    // What the staff have agreed to takes what is there.
    if (goods.missing.length > 0 && order.data.orderType !== 'quotation') return false;
    documents.set(orderLedgerPath(id), goods.take(), { merge: true });
    documents.update(order.path, { 'metaData.inventoryManaged': true });
    return true;
  });
}
