// Lets customers choose the delivery time as late as when they pay.
import { dayText } from '../days.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { readCurrentDeliveryRules } from './checkout.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { findOrder, isPayable } from './pay.ts';
import { parseSchedule } from './payment-record.ts';
import { deliverySlotOf, isDeliveryTimeAvailable, prepareSlotChange } from './slots.ts';

/**
 * Moves the order to the chosen time slot. Phones call this before the payment, because a payment can't be refused afterwards.
 */
export async function chooseTime(
  host: Host,
  uid: string,
  sent: Partial<Order>,
): Promise<{ status: 'success' | 'failed' }> {
  const order = await findOrder(host, uid, sent);
  if (!order) return { status: 'failed' };
  const rules = await readCurrentDeliveryRules(host, order.data.deliveryOption);
  return host.db.transaction(async (documents) => {
    const [now, ledger] = await Promise.all([
      documents.get<Order>(order.path),
      documents.get<OrderLedger>(orderLedgerPath(order.id)),
    ]);
    // Don't report this as an error: the payment call that follows does.
    if (!now || !isPayable(now.data)) return { status: 'success' };
    const time = parseSchedule(sent, host.zone);
    const changed = { ...now.data, ...time };
    // The time that was agreed on stays valid, even if the store no longer offers it.
    if (wishOf(changed, host.zone) === wishOf(now.data, host.zone)) return { status: 'success' };
    if (!(await isDeliveryTimeAvailable(host, documents, changed, rules, ledger?.data.slot))) {
      return { status: 'failed' };
    }
    const slot = deliverySlotOf(changed, host.zone);
    const moveInWindow = await prepareSlotChange(documents, ledger?.data.slot, slot);
    moveInWindow();
    documents.update(now.path, time);
    documents.set(orderLedgerPath(order.id), { slot: slot ?? null }, { merge: true });
    return { status: 'success' };
  });
}

/** Returns the chosen time slot as text, or the day if no time was chosen, to compare two choices. */
const wishOf = (order: Order, zone: string): string => {
  const { scheduledDate: date } = order;
  return JSON.stringify(
    deliverySlotOf(order, zone) ?? (date instanceof Date && dayText(date, zone)),
  );
};
