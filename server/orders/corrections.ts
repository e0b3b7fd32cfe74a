// Clients write some of an order's amounts themselves, after a payment that failed. The store's book has the last word.
import { isCalledOff } from '../../common/order-status.ts';
import { isByProof, paymentFee } from '../../common/payment.ts';
import { increment } from '../db.ts';
import type { Host } from '../host.ts';
import { type Order, type PaymentSettings, read } from '../records.ts';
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
 * A failed payment clears the fee's entry, but leaves the fee in the total; the next one would add to it. And who pays by a
 * proof in the end owes no fee for the way that was chosen before.
 */
export async function takeOffFee(
  host: Host,
  id: string,
  before: Order,
  after: Order,
): Promise<void> {
  const charge = before.extraChargeOnPayment?.charge ?? 0;
  const { status, completed } = after.payment ?? {};
  const isFailed = status === 'failed' && !after.extraChargeOnPayment?.charge;
  const isPartlyPaid = before.payment?.mode === 'cash' && before.partialPayment?.status === true;
  const isNow = completed === true && !before.payment?.completed && !isPartlyPaid;
  if (charge <= 0 || !(isFailed || (isNow && isByProof(after.payment?.mode)))) return;
  if (after.totalAmountToPaid !== before.totalAmountToPaid) return;
  const { isGstApplicable } = await read<PaymentSettings>(host.db, 'payment/info');
  const rule = { charge, type: 'flat' };
  const { tax } = paymentFee(rule, 0, after.products, isGstApplicable === true);
  await host.db.transaction(async (documents) => {
    const order = await documents.get<Order>(`orders/${id}`);
    const { totalAmountToPaid, extraChargeOnPayment: fee } = order?.data ?? {};
    const isOpen = isFailed
      ? !fee?.charge && totalAmountToPaid === before.totalAmountToPaid
      : fee?.charge === charge;
    if (!order || !isOpen) return;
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
    if (isCalledOff(order.data)) return;
    const slot = slotOf(order.data, host.zone);
    const { write } = await prepareSlotChange(documents, book.data.slot, slot);
    write();
    documents.set(book.path, { slot: slot ?? null }, { merge: true });
  });
}
