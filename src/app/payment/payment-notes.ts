import { isTransferUnchecked } from '../../../common/payment.ts';
import type { Label } from '../core/language/label.service';

export type ViewerRole = 'customer' | 'staff' | 'vendor';

/** How an order or a booking was paid, as far as `paymentNotes` needs to know. */
export interface PaymentSummary {
  completed?: boolean;
  mode?: string | null;
  /** For transfers: whether the money has arrived. */
  received?: boolean;
  /** The amount that was refunded to the wallet. */
  returned?: number;
  /** Whether the vendor has the cash, and not the store. */
  isWithVendor?: boolean;
}

/** An order or a booking, as far as `paymentNotes` needs to know. */
export interface RecordWithPayment {
  payment: PaymentSummary;
  /** A transfer that was missing when the staff checked it, with the customer's proof. */
  lateTransfer?: {
    received?: boolean;
    details?: { amount?: number } | null;
    screenshot?: string;
    textDetails?: string;
  } | null;
}

/** Returns the transfer that is missing, unless the customer has reported another one since. */
export const findMissingTransfer = ({
  payment,
  lateTransfer,
}: RecordWithPayment): RecordWithPayment['lateTransfer'] | false =>
  !isTransferUnchecked({ payment }) && !lateTransfer?.received && lateTransfer;

export interface LabelledAmount {
  label: Label;
  amount: number;
}

/** The amount that is paid outside the app, and what the notes about it depend on. */
export interface PaymentOutsideApp {
  amount: number;
  /** Whether the order or booking was cancelled, rejected or returned. */
  hasEndedEarly: boolean;
  /** Whether this user can say that a transfer has arrived. */
  canWork?: boolean;
}

const vendorRefundLabels: Record<ViewerRole, Label> = {
  customer: 'USER_BOOKING_DETAILS.vendor_gives_back',
  staff: 'TRANSFER.vendor_gives_back_msg',
  vendor: 'TRANSFER.you_give_back_msg',
};

/** Returns the notes about refunds, and about money outside the app that somebody has to check or give back. */
export function paymentNotes(
  record: RecordWithPayment,
  viewer: ViewerRole,
  outsidePayment: PaymentOutsideApp,
): LabelledAmount[] {
  const { payment } = record;
  const { isWithVendor, returned = 0 } = payment;
  const missingTransfer = findMissingTransfer(record);
  const label =
    outsidePayment.hasEndedEarly && isWithVendor
      ? vendorRefundLabels[viewer]
      : getTransferLabel(payment, viewer, outsidePayment);
  return [
    ...(returned > 0 ? [{ label: 'TRANSFER.went_back_msg' as const, amount: returned }] : []),
    ...(label ? [{ label, amount: outsidePayment.amount }] : []),
    ...(missingTransfer
      ? [
          {
            label: getMissingTransferLabel(viewer, outsidePayment),
            amount: missingTransfer.details?.amount ?? 0,
          },
        ]
      : []),
  ];
}

function getMissingTransferLabel(viewer: ViewerRole, { hasEndedEarly }: PaymentOutsideApp): Label {
  const isForCustomer = viewer === 'customer';
  if (hasEndedEarly)
    return isForCustomer ? 'TRANSFER.nothing_left_msg' : 'TRANSFER.nothing_to_give_back';
  return isForCustomer ? 'TRANSFER.yours_is_missing_msg' : 'TRANSFER.missing_msg';
}

/**
 * Returns the note on a bank transfer that the customer has reported. Staff have to confirm that the money arrived, and refund it
 * if the order was cancelled.
 */
function getTransferLabel(
  payment: PaymentSummary,
  viewer: ViewerRole,
  { amount, hasEndedEarly, canWork }: PaymentOutsideApp,
): Label | undefined {
  if (!isTransferUnchecked({ payment }) || amount <= 0) return undefined;
  if (viewer === 'customer')
    return hasEndedEarly ? 'TRANSFER.comes_back_msg' : 'TRANSFER.your_transfer_msg';
  // Vendors can't see the store's bank account.
  if (!canWork) return 'TRANSFER.store_checks_msg';
  return hasEndedEarly ? 'TRANSFER.owed_msg' : 'TRANSFER.check_msg';
}
