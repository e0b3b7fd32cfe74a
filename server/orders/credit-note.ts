import { hasEndedEarly } from '../../common/order-status.ts';
import { isPaymentReceived } from '../../common/payment.ts';
import { totalHeld } from '../ledger.ts';
import type { Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { makeCreditNoteFor } from '../papers/credit-note.ts';
import { billedItemsOf, invoicesOf } from './invoice-contents.ts';
import { createOrderBillHeader, isInvoicedByVendor, taxNamesFor } from './invoice.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';
import { settleOrder } from './settlement.ts';
import { type OrderWithLedger, readOrderWithLedger } from './order-value.ts';

/**
 * Makes or updates the credit note of an order whose invoices add up to more than the store has kept. That happens if the order,
 * or a subscription that was bought with it, ended early.
 */
export async function makeCreditNote(host: Host, id: string): Promise<void> {
  // Make pending refunds first, because the credit note has to include them.
  await settleOrder(host, id);
  const paths = { path: `orders/${id}`, ledgerPath: orderLedgerPath(id) };
  await makeCreditNoteFor(host, paths, async (documents) => {
    const orderWithLedger = await readOrderWithLedger(documents, id);
    if (orderWithLedger?.order.data.invoice?.status !== 'generated') return undefined;
    const { order, ledger } = orderWithLedger;
    const { heldBack, invoice = {}, payment } = order.data;
    // There is no credit note while the customer still has to pay.
    if (!hasEndedEarly(order.data) && !isPaymentReceived(order.data)) return undefined;
    const invoices = invoicesOf(order.data, Number(invoice.number), isInvoicedByVendor(order.data));
    const items = invoices.flatMap(billedItemsOf);
    const subscriptionRefunds = await readSubscriptionRefunds(documents, orderWithLedger);
    return {
      numbers: invoices.map(({ number }) => number),
      items,
      // The money for subscription deliveries (`onDays`) has moved to their own ledgers. What is held back (`heldBack`) will be
      // refunded once the staff have the cash.
      kept:
        totalHeld(ledger) -
        (heldBack?.amount ?? 0) +
        (ledger.onDays ?? 0) -
        subscriptionRefunds.all,
      refunded: (payment?.returned ?? 0) + subscriptionRefunds.toWallet,
      head: (context, paper) => createOrderBillHeader(context, order.data, paper),
      taxNames: (context) => taxNamesFor(context, order.data, items),
    };
  });
}

/** Returns the refunds for cancelled deliveries of the order's subscriptions. Each delivery has a ledger of its own. */
async function readSubscriptionRefunds(
  documents: Transaction,
  { order, ledger: { onDays } }: OrderWithLedger,
): Promise<{ all: number; toWallet: number }> {
  const refunds = { all: 0, toWallet: 0 };
  if (!onDays) return refunds;
  const deliveryLedgers = await documents.query<OrderLedger>('ledger', {
    where: [['paidWith', '==', order.id]],
  });
  for (const { data } of deliveryLedgers) {
    // Old ledgers don't say how much money they got.
    if (data.prepaid === undefined) continue;
    const refund = data.prepaid - totalHeld(data);
    refunds.all += refund;
    refunds.toWallet += refund - (data.handedBack ?? 0);
  }
  return refunds;
}
