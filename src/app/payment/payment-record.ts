import { rounded } from '../../../common/money.ts';
import type { PartialPayment, PaymentMode } from '../orders/order';

/** A document that is paid for, but isn't an order. The payment screen adds what the customer chose. */
export interface PaidDocument {
  /** What is due, tax included; with the fee of the chosen way to pay. */
  amount: number;
  id: string;
  collection: 'bookings';
  gst: { value: number; isExclusive: boolean; total: number };
  /** Who pays. */
  userId: string;
  walletAmount?: number;
  cashbackAmount?: number;
  partialPayment?: PartialPayment;
  extraChargeOnPayment?: PaymentRecord['extraChargeOnPayment'];
}

/** What a feature hands to the payment screen. */
export interface PaymentModalData {
  order: PaidDocument;
  /** Where the alert leads that ends the payment. */
  successRoute: string;
}

/** How a document was paid, its field `payment`. */
export interface PaymentRecord {
  /** The money has been received. */
  completed: boolean;
  mode: PaymentMode;
  status: 'pending' | 'completed';
  /** For cash the amount to collect, else what the gateway answered. */
  details?: object | null;
  /** The address of the customer's proof; empty without one. */
  screenshot?: string;
  optionName?: string;
  textDetails?: string;
  /** Only of a transfer: whether the staff have seen the money. False: it didn't come, or went back by another way. */
  received?: boolean;
  /** Only for what is paid in part online and in part in cash. */
  partial?: { online: number; cod: number; status: 'pending' | 'completed' };
  walletAmount?: number;
  cashbackAmount?: number;
  extraChargeOnPayment?: { charge: number; name: string; gst: number };
}

export interface PaymentResult {
  /** Where the store hasn't answered, nobody knows yet. */
  status: 'success' | 'failed' | 'unanswered';
  response: PaymentRecord;
}

/** What the store is told of a payment, `payment/history/payments/{id}`: it tests that and takes the wallet's part. */
export interface PaymentHistoryEntry {
  paidAt: Date;
  status: 'successful' | 'pending';
  userId: string;
  mode: PaymentRecord['mode'];
  details: object;
  /** What the paid document is to hold of it: the store enters that, should the phone not come to it. */
  payment: object;
  /** The paid document's collection, or "subscription". */
  type: string;
  orderId?: string;
  orderAmount?: number;
  walletAmount?: number;
  cashbackAmount?: number;
  /** In place of the four above. */
  subscriptionId?: string;
  amount?: number;
}

/** What is left for cash or a gateway after wallet and cashback; of a payment in two parts, the one online. */
export function getPayableAmount(order: PaidDocument): number {
  const { amount, walletAmount = 0, cashbackAmount = 0, partialPayment } = order;
  return rounded(
    partialPayment?.status ? partialPayment.online.amount : amount - walletAmount - cashbackAmount,
  );
}

/** Both parts of such a payment. The one in cash bears the fee. */
export function getPartialPaymentObj(order: PaidDocument): PaymentRecord['partial'] {
  if (!order.partialPayment?.status) return undefined;
  const online = getPayableAmount(order);
  const left = getPayableAmount({ ...order, partialPayment: undefined });
  return { online, cod: rounded(left - online), status: 'pending' };
}
