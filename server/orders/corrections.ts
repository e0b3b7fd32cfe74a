// Phones write some of an order's amounts themselves, after a payment that failed. The store's book has the last word.
import { paymentFee } from '../../common/payment.ts';
import { increment } from '../db.ts';
import type { Host } from '../host.ts';
import { type Order, type PaymentSettings, read } from '../records.ts';
import { prepareMoves } from '../wallet.ts';
import { type Ledger, ledgerPath } from './ledger.ts';
import { prepareSlotChange, slotOf } from './slots.ts';

/** What the wallet has given to an order stays on it, until it is given back. */
export async function keepWalletPart(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order?.data.walletDeducted || !book) return;
    const { wallet: walletAmount = 0, cashback: cashbackAmount = 0 } = book.data;
    const { data } = order;
    // A cancelled order shows what it was paid with; its book is empty.
    if (walletAmount + cashbackAmount === 0) return;
    if (data.walletAmount === walletAmount && data.cashbackAmount === cashbackAmount) return;
    documents.update(order.path, { walletAmount, cashbackAmount });
  });
}

/**
 * A failed payment clears the fee's entry, but leaves the fee in the total; the next one would add to it. And who pays a
 * cash order by a proof owes no fee for cash any more.
 */
export async function takeOffFee(
  host: Host,
  id: string,
  before: Order,
  after: Order,
): Promise<void> {
  const charge = before.extraChargeOnPayment?.charge ?? 0;
  const { status, completed, mode } = after.payment ?? {};
  const isFailed = status === 'failed' && !after.extraChargeOnPayment?.charge;
  const isCash = before.payment?.mode === 'cash' && !before.partialPayment?.status;
  const isByProof = isCash && completed === true && ['upiManual', 'custom'].includes(mode ?? '');
  if (charge <= 0 || !(isFailed || isByProof)) return;
  if (after.totalAmountToPaid !== before.totalAmountToPaid) return;
  const { isGstApplicable } = await read<PaymentSettings>(host.db, 'payment/info');
  const rule = { charge, type: 'flat' };
  const { tax } = paymentFee(rule, 0, after.products, isGstApplicable === true);
  await host.db.transaction(async (documents) => {
    const order = await documents.get<Order>(`orders/${id}`);
    if (order?.data.totalAmountToPaid !== before.totalAmountToPaid) return;
    if (isFailed && order.data.extraChargeOnPayment?.charge) return;
    documents.update(order.path, {
      totalAmountToPaid: increment(-charge),
      defaultGst: increment(-tax),
      'deliveryGstObj.extraChargeGst': increment(-tax),
      extraChargeOnPayment: { charge: 0 },
    });
  });
}

/** The delivery window is often chosen when the order is paid. */
export async function countSlot(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order?.data.orderId || !book) return;
    if (['Rejected', 'Cancelled'].includes(order.data.status)) return;
    const slot = slotOf(order.data, host.zone);
    const { write } = await prepareSlotChange(documents, book.data.slot, slot);
    write();
    documents.set(book.path, { slot: slot ?? null }, { merge: true });
  });
}

/** Items that a paid order doesn't get are paid back to the wallet. */
export async function refundUnavailable(
  host: Host,
  id: string,
  rise: number,
  sum: number,
): Promise<void> {
  await host.db.transaction(async (documents) => {
    const order = await documents.get<Order>(`orders/${id}`);
    if (!order) return;
    const { autoConfirmOrder, payment, userId, orderId } = order.data;
    if (!autoConfirmOrder || !payment?.completed || payment.mode === 'cash') return;
    const key = `unavailable-${id}-${sum}`;
    if (await documents.get(`users/${userId}/walletTransactions/${key}`)) return;
    const message = `Refund of order ${orderId}`;
    const credit = { key, purse: 'balance', amount: rise, message } as const;
    const wallet = await prepareMoves(documents, userId, [credit]);
    if (!wallet.covered) return;
    wallet.write();
    documents.set(ledgerPath(id), { refunded: increment(rise) }, { merge: true });
  });
}
