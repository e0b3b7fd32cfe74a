// Customers may choose when an order comes as late as when they pay for it.
import type { Host } from '../host.ts';
import { type Order, read } from '../records.ts';
import { type Ledger, ledgerPath } from './ledger.ts';
import { findOrder, isPayable } from './pay.ts';
import { schedule } from './payment-record.ts';
import { hasOpenWindow, prepareSlotChange, type ScheduleRules, slotOf } from './slots.ts';

/** Gives the order its place in the chosen window. Asked before any money moves, since that can't be refused any more. */
export async function chooseTime(
  host: Host,
  uid: string,
  sent: Partial<Order>,
): Promise<{ status: 'success' | 'failed' }> {
  const order = await findOrder(host, uid, sent);
  if (!order) return { status: 'failed' };
  const rules = await read<ScheduleRules>(host.db, 'features/delivery');
  return host.db.transaction(async (documents) => {
    const [now, book] = await Promise.all([
      documents.get<Order>(order.path),
      documents.get<Ledger>(ledgerPath(order.id)),
    ]);
    // The payment itself tells what has become of the order.
    if (!now || !isPayable(now.data)) return { status: 'success' };
    const time = schedule(sent, host.zone);
    const changed = { ...now.data, ...time };
    const [agreed, slot] = [slotOf(now.data, host.zone), slotOf(changed, host.zone)];
    // What was agreed holds, whatever the store offers by now.
    if (slot && JSON.stringify(slot) === JSON.stringify(agreed)) return { status: 'success' };
    const window = await prepareSlotChange(documents, book?.data.slot, slot);
    if (!window.hasRoom || !hasOpenWindow(host, changed, rules)) {
      return { status: 'failed' };
    }
    window.write();
    documents.update(now.path, time);
    documents.set(ledgerPath(order.id), { slot: slot ?? null }, { merge: true });
    return { status: 'success' };
  });
}
