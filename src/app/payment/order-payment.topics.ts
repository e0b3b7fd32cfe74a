import type { ReceivedPayment } from './payable-order';

declare global {
  interface StoredValues {
    /** What gateways have taken without the store having answered yet, by the order's id. */
    unrecordedPayments: Record<string, ReceivedPayment>;
  }
}
