import type { BookingRecord } from '../../common/records.ts';
import { makeBookingCreditNote, makeBookingInvoice } from '../bookings/invoice.ts';
import { refundCancelledParcel } from '../bookings/parcels.ts';
import { refundSubscription } from '../bookings/subscription-money.ts';
import { prepareNextNumber } from '../counters.ts';
import type { Trigger } from './trigger.ts';

/** Gives a new document its number, with a letter in front, and its creation time if it has none. */
const numbered = (on: string, field: string, letter: string): Trigger => ({
  on,
  async run(host, { after }) {
    if (!after || after.data[field]) return;
    await host.db.transaction(async (documents) => {
      const now = await documents.get(after.path);
      const next = await prepareNextNumber(documents, on.split('/')[0]!);
      if (!now || now.data[field]) return;
      next.take();
      const createdAt = now.data['createdAt'] ?? host.now();
      documents.update(after.path, { [field]: `${letter}${next.number}`, createdAt });
    });
  },
});

const bookingPapers: Trigger = {
  on: 'bookings/{id}',
  async run(host, { before, after }) {
    const booking = after?.data as BookingRecord<Date> | undefined;
    if (!booking) return;
    if (!booking.invoice) return makeBookingInvoice(host, after!.id);
    const earlier = before?.data as BookingRecord<Date> | undefined;
    const isRefunded = booking.payment?.returned !== earlier?.payment?.returned;
    if (booking.status === 'rejected' && (isRefunded || !booking.creditNote))
      await makeBookingCreditNote(host, after!.id);
  },
};

const cancelledParcel: Trigger = {
  on: 'features/pickDrop/orders/{id}',
  async run(host, { after }) {
    if (after?.data['status'] === 'cancelled') await refundCancelledParcel(host, after.id);
  },
};

/** Refunds a subscription that was removed: by the staff, with a cancelled order, or with its customer's personal data. */
const removedSubscription: Trigger = {
  on: 'subscriptions/{id}',
  async run(host, { before, written, after }) {
    // React to the deletion only. The event of an earlier write may arrive after it, with an outdated count of deliveries.
    if (before && !written && !after) await refundSubscription(host, before.id, before.data);
  },
};

export const bookingTriggers: Trigger[] = [
  removedSubscription,
  numbered('bookings/{id}', 'bookingId', 'B'),
  numbered('appointments/{id}', 'appointmentId', 'A'),
  bookingPapers,
  cancelledParcel,
];
