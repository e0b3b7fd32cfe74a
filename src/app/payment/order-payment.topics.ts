import type { ReceivedPayment } from './payable-order';

declare global {
  interface StoredValues {
    /** Payments that a gateway took and the server hasn't recorded yet, by order id. */
    unrecordedPayments: Record<string, ReceivedPayment>;
  }
}
