import type { TakenPayment, WalletPart } from './payable-order';

declare global {
  interface BusTopics {
    // the staff and the agents; orders by their visible numbers
    'order:sendPaymentRequest': [orderId: number, userId: string];
    'order:sendPaymentRequestSuccess': [];
    'order:updatePaymentComplete': [orderId: number];
    'order:updatePaymentCompleteSuccess': [];
  }
  interface StoredValues {
    /** What gateways have taken without the store having answered yet, by the order's id. */
    unrecordedPayments: Record<string, TakenPayment>;
    /** What the wallet is to pay of orders that are paid by a proof, by the order's id, until the store has answered. */
    openWalletParts: Record<string, WalletPart>;
  }
}
