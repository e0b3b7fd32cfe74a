import type { BookingRecord } from '../../common/records.ts';
import { ledgerPath } from '../ledger.ts';
import { drawBill } from '../papers/bill.ts';
import type { Host } from '../host.ts';
import { joinParts, readInvoiceContext } from '../papers/invoice-context.ts';
import { prepareNextNumber } from '../orders/register.ts';
import type { PaidLedger } from './payment.ts';

/**
 * Makes the invoice of an accepted booking: once it is paid or will be paid in cash, or at once if it needs no payment in the
 * app.
 */
export async function makeBookingInvoice(host: Host, id: string): Promise<void> {
  const path = `bookings/${id}`;
  const booking = (await host.db.get<BookingRecord<Date>>(path))?.data;
  const isAgreed = ['accepted', 'claimed', 'completed'].includes(booking?.status ?? '');
  if (!booking?.item || booking.invoice || !isAgreed) return;
  const { item, payment, user } = booking;
  const isSettled = payment?.completed === true || payment?.mode === 'cash';
  if (!isSettled && item.allowPayment) return;
  const number = await host.db.transaction(async (documents) => {
    const next = await prepareNextNumber(documents, 'invoices');
    const ledger = await documents.get<PaidLedger>(ledgerPath(path));
    if (ledger?.data.invoice) return ledger.data.invoice;
    next.take();
    documents.set(ledgerPath(path), { invoice: next.number }, { merge: true });
    return next.number;
  });
  const { bill, money, day } = await readInvoiceContext(host);
  const { charge = 0, name = '' } = payment?.extraChargeOnPayment ?? {};
  const options = (item.addOns?.selectedOptions ?? []).flatMap((chosen) => chosen.options);
  const addOns = joinParts(options.map((option) => option.name));
  const url = await host.files.write(
    `${path}/invoice/invoice.pdf`,
    await drawBill({
      title: 'Invoice',
      ...bill,
      to: [user?.name ?? '', user?.address?.address ?? '', user?.address?.city ?? ''],
      facts: [
        ['Number', String(number)],
        ['Booking', booking.bookingId ?? ''],
        ['Date', day(booking.createdAt ?? host.now())],
      ],
      columns: [
        { name: 'Service', width: '*' },
        { name: 'Price', width: 100, right: true },
      ],
      rows: [
        [item.name ?? '', money(item.price)],
        ...(addOns ? [[`Add-ons: ${addOns}`, '']] : []),
        ...(charge ? [[name || 'Payment charge', money(charge)]] : []),
      ],
      totals: [
        ['Tax included', money(item.totalGst ?? 0)],
        // The invoice doesn't say whether it has been paid: cash may come later, and the booking shows it.
        ['Total', money(item.price + charge)],
      ],
    }),
    'application/pdf',
  );
  await host.db.update(path, { invoice: { url } });
}
