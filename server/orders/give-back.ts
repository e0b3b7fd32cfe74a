// Whatever becomes of an order: what its customer has paid and doesn't get goes back to the wallet.
import { rounded } from '../../common/money.ts';
import { isCancelledOrRejected } from '../../common/order-status.ts';
import { prepareRefund } from '../book.ts';
import { type Fields, increment, type Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { prepareEnd } from './binding.ts';
import { type Ledger, ledgerPath } from './ledger.ts';
import { prepareSlotChange } from './slots.ts';
import { prepareReturn, withoutMissing } from './stock.ts';
import { type OrderAccount, readOrderAccount, worthOf } from './worth.ts';

/** Its customer reads in the order how much went back. */
export const returnedWith = ({ payment }: Order, amount: number): Fields =>
  amount > 0 ? { 'payment.returned': rounded((payment?.returned ?? 0) + amount) } : {};

/**
 * For a transaction that changes the order. `write` answers the store's book as it is from then on, and notes in the order what
 * went back and what is held back.
 */
export async function prepareSettling(
  documents: Transaction,
  account: OrderAccount,
): Promise<{ amount: number; heldBack: number; isNew: boolean; write: () => Ledger }> {
  const { order, book } = account;
  const { orderId, userId: uid, heldBack: before } = order.data;
  const message = isCancelledOrRejected(order.data)
    ? `Order ${orderId} cancelled`
    : `Refund of order ${orderId}`;
  const worth = worthOf(account);
  const money = await prepareRefund(documents, order.path, { uid, book, worth, message });
  const { heldBack: amount } = money;
  const { paidWith = order.id, receivedBy: agentId = '', withAgent: cash = 0 } = book;
  const noted: Fields = {
    ...(amount !== (before?.amount ?? 0) && {
      heldBack: amount > 0 ? { amount, cash, agentId, paidWith } : null,
    }),
    ...returnedWith(order.data, money.amount),
  };
  const isNew = Object.keys(noted).length > 0;
  return {
    ...money,
    isNew,
    write() {
      if (isNew) documents.update(order.path, noted);
      return money.write();
    },
  };
}

/** After a change of the order. One that comes to nothing gives back its goods, its window and its coupon too. */
export async function settle(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const account = await readOrderAccount(documents, id);
    if (!account) return;
    const { order } = account;
    const isOver = isCancelledOrRejected(order.data);
    const end = isOver ? await prepareEnd(documents, host, account) : undefined;
    const book = { ...account.book, ...end?.book };
    const { stock = [], slot, coupon } = isOver ? book : {};
    const money = await prepareSettling(documents, { ...account, book });
    if (!end && !money.isNew && stock.length === 0 && !slot && !coupon) return;
    const goods = await prepareReturn(documents, withoutMissing(stock, order.data));
    const leaveWindow = await prepareSlotChange(documents, slot, undefined);
    const used = coupon ? await documents.get(`features/coupons/codes/${coupon}`) : undefined;

    end?.write();
    const left = money.write();
    goods.put();
    leaveWindow();
    if (used) documents.update(used.path, { usage: increment(-1) });
    if (stock.length > 0) documents.update(order.path, { 'metaData.inventoryManaged': false });
    const { stock: _stock, slot: _slot, coupon: _coupon, ...kept } = left;
    documents.set(ledgerPath(id), { ...(isOver ? kept : left) });
  });
}
