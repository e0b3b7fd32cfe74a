import type { PaymentNote, PaymentOutcome } from '../../../common/payment.ts';
import type { OnConflict } from '../core/dialogs/shared.service';

/** What a feature hands to the payment screen. */
export interface PaymentModalData {
  /** A booking that is to be paid, at the store's price. */
  order: { id: string; amount: number };
  /** Where the alert leads that ends the payment. */
  successRoute: string;
  /** Tells when it can't be paid any more, and why. */
  follow: (gone: OnConflict) => () => void;
}

/** A payment as the customer has chosen it. */
export interface ChosenPayment extends Pick<
  PaymentNote,
  'bookingId' | 'cashbackAmount' | 'fee' | 'isSplit' | 'walletAmount'
> {
  /** What is left for the chosen way, with its fee. */
  amount: number;
}

export interface PaymentResult extends ChosenPayment {
  mode: string;
  /** Where the store hasn't answered, nobody knows yet. */
  status: PaymentOutcome | 'unanswered';
}
