import type { RazorpayMethod } from './gateways/razorpay';
import type { PayableOrder, TakenPayment, WalletPart } from './payable-order';

declare global {
  interface BusTopics {
    // the customer pays an order that the store has confirmed
    'order:payWithCash': [order: PayableOrder];
    'order:modeSetToCashSuccess': [];
    'order:completePaymentWithWallet': [order: PayableOrder];
    'order:completePaymentWithWalletSuccess': [];
    'order:payWithPaytm': [order: PayableOrder];
    'order:payWithRazorPay': [order: PayableOrder, keyId: string, method: RazorpayMethod];

    // the staff and the agents; orders by their visible numbers
    'order:sendPaymentRequest': [orderId: number, userId: string];
    'order:sendPaymentRequestSuccess': [];
    'order:updatePaymentComplete': [orderId: number];
    'order:updatePaymentCompleteSuccess': [];
  }
  interface StoredValues {
    /** What gateways have taken without the store having answered yet, by the order's id. */
    unrecordedPayments: Record<string, TakenPayment>;
    /** Cards whose charge got no answer, by the order's id. Asked again, the store charges them only once. */
    unansweredCards: Record<string, string>;
    /** What the wallet is to pay of orders that are paid by a proof, by the order's id, until the store has answered. */
    openWalletParts: Record<string, WalletPart>;
  }
}
