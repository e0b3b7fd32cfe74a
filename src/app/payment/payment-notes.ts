import { isManualTransfer } from '../../../common/payment.ts';
import type { Label } from '../core/language/label.service';

export type Reader = 'customer' | 'staff' | 'vendor';

/** How an order or a booking was paid, as far as `paymentNotes` needs to know. */
export interface PaymentSummary {
  completed?: boolean;
  mode?: string | null;
  /** For transfers: whether the money has arrived. Undefined until the staff have checked. */
  received?: boolean;
  /** The amount that was refunded to the wallet. */
  returned?: number;
  /** Whether the vendor has the cash, and not the store. */
  isWithVendor?: boolean;
}

export interface LabelledAmount {
  label: Label;
  amount: number;
}

/** The amount that is paid outside the app, and what the notes about it depend on. */
export interface PaymentOutsideApp {
  amount: number;
  /** Whether the order or booking was cancelled, rejected or returned. */
  hasEndedEarly: boolean;
  /** Whether this member of staff can check if a transfer has arrived. */
  canWork?: boolean;
}

const withVendor: Record<Reader, Label> = {
  customer: 'USER_BOOKING_DETAILS.vendor_gives_back',
  staff: 'TRANSFER.vendor_gives_back_msg',
  vendor: 'TRANSFER.you_give_back_msg',
};

/** Returns the notes about refunds, and about money outside the app that somebody has to check or give back. */
export function paymentNotes(
  payment: PaymentSummary,
  reader: Reader,
  money: PaymentOutsideApp,
): LabelledAmount[] {
  const { isWithVendor, returned = 0 } = payment;
  const label =
    money.hasEndedEarly && isWithVendor ? withVendor[reader] : transferNote(payment, reader, money);
  return [
    ...(returned > 0 ? [{ label: 'TRANSFER.went_back_msg' as const, amount: returned }] : []),
    ...(label ? [{ label, amount: money.amount }] : []),
  ];
}

export const isTransfer = ({ completed, mode }: PaymentSummary, amount: number): boolean =>
  completed === true && isManualTransfer(mode) && amount > 0;

/**
 * Returns the note on a bank transfer that the customer has reported. Staff have to confirm that the money arrived, and refund it
 * if the order was cancelled.
 */
function transferNote(
  payment: PaymentSummary,
  reader: Reader,
  { amount, hasEndedEarly, canWork }: PaymentOutsideApp,
): Label | undefined {
  const { received } = payment;
  const isForCustomer = reader === 'customer';
  if (!isTransfer(payment, amount) || received === true) return undefined;
  if (received === false) {
    if (!hasEndedEarly) return undefined;
    return isForCustomer ? 'TRANSFER.nothing_left_msg' : 'TRANSFER.nothing_to_give_back';
  }
  if (isForCustomer)
    return hasEndedEarly ? 'TRANSFER.comes_back_msg' : 'TRANSFER.your_transfer_msg';
  // Vendors can't see the store's bank account.
  if (!canWork) return 'TRANSFER.store_checks_msg';
  return hasEndedEarly ? 'TRANSFER.owed_msg' : 'TRANSFER.check_msg';
}
