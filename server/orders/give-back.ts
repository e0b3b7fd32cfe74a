// An order that comes to nothing gives back what it took. The amounts are those of the store's own book.
import { takenInAll, toGiveBack } from '../book.ts';
import { increment } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { prepareMoves } from '../wallet.ts';
import { isCalledOff, type Ledger, ledgerPath } from './ledger.ts';
import { prepareSlotChange } from './slots.ts';
import { prepareReturn } from './stock.ts';

export async function giveBack(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order || !book || !isCalledOff(order.data)) return;
    const { stock = [], slot, coupon, round = 0 } = book.data;
    if (takenInAll(book.data) === 0 && stock.length === 0 && !slot && !coupon) return;
    const message = `Order ${order.data.orderId} cancelled`;
    const back = toGiveBack(book.data, 'cancelled', id, message);
    const money = await prepareMoves(documents, order.data.userId, back);
    const goods = await prepareReturn(documents, stock);
    const window = await prepareSlotChange(documents, slot, undefined);
    const used = coupon ? await documents.get(`features/coupons/codes/${coupon}`) : undefined;

    if (money.covered) money.write();
    goods.put();
    window.write();
    if (used) documents.update(used.path, { usage: increment(-1) });
    if (stock.length > 0) documents.update(order.path, { 'metaData.inventoryManaged': false });
    // Should the staff take the order up again, it is paid and counted anew.
    const { byStaff, invoice, isBinding, isRewarded, offeredTo } = book.data;
    const kept = { byStaff, invoice, isBinding, isRewarded, offeredTo };
    documents.set(book.path, { ...kept, round: round + 1 });
  });
}
