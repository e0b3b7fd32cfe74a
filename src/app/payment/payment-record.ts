import type { BookingStatus } from '../../../common/booking.ts';
import type {
  PaymentOutcome,
  PaymentWithoutGateway,
  WalletAmounts,
} from '../../../common/payment.ts';
import type { OnConflict } from '../core/dialogs/shared.service';

/** The input of the payment screen for bookings. */
export interface PaymentModalData {
  /**
   * The booking to pay for, at the price that the server has calculated. The wallet amounts are set if an earlier payment has
   * already taken them.
   */
  order: { id: string; amount: number; status?: BookingStatus } & Partial<WalletAmounts>;
  /** The page that opens after the final message. */
  successRoute: string;
  /** Calls `onConflict` with the reason when the booking can't be paid any more. Returns a function that stops listening. */
  listenForConflict: (onConflict: OnConflict) => () => void;
}

/** A payment as the customer has chosen it. */
export interface ChosenPayment extends Pick<
  PaymentWithoutGateway,
  'bookingId' | 'cashbackAmount' | 'fee' | 'isSplit' | 'walletAmount'
> {
  /** The amount left for the chosen payment method, including its fee. */
  amount: number;
}

export interface PaymentResult extends ChosenPayment {
  mode: string;
  /** "unanswered" if the server didn't respond, so that the outcome is unknown. */
  status: PaymentOutcome | 'unanswered';
}
