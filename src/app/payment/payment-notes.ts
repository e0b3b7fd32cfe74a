import { isManualTransfer } from '../../../common/payment.ts';
import type { Label } from '../core/language/label.service';

export type Reader = 'customer' | 'staff' | 'vendor';

/** How an order or a booking was paid, as far as there is more to say of it than that it is. */
export interface PaymentSummary {
  completed?: boolean;
  mode?: string | null;
  /** Of a transfer: whether the store has seen the money. */
  received?: boolean;
  /** What has gone back to the wallet. */
  returned?: number;
  /** The vendor has received the cash, and not the store. */
  isWithVendor?: boolean;
}

export interface LabelledAmount {
  label: Label;
  amount: number;
}

/** What is paid outside the app, and what became of that. */
export interface PaymentOutsideApp {
  amount: number;
  /** Nothing comes of what it was paid for. */
  hasEndedEarly: boolean;
  /** Of the store's people: whether they can look for the money. */
  canWork?: boolean;
}

const withVendor: Record<Reader, Label> = {
  customer: 'USER_BOOKING_DETAILS.vendor_gives_back',
  staff: 'TRANSFER.vendor_gives_back_msg',
  vendor: 'TRANSFER.you_give_back_msg',
};

/** All that somebody has to know of money that the store looks for, and of money that went back or is to. */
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

/** The customer has only told of it. The store counts it when the staff have seen the money; of what is off by then, it goes back. */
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
  // A vendor doesn't see the store's account.
  if (!canWork) return 'TRANSFER.store_checks_msg';
  return hasEndedEarly ? 'TRANSFER.owed_msg' : 'TRANSFER.check_msg';
}
