import type { RazorpayMethod } from './gateways/razorpay';
import type { PayableOrder } from './payable-order';
import type { PaymentInfoSettings, UpiManual } from './payment-settings';

export type CustomOption = NonNullable<PaymentInfoSettings['custom']>;

/** What the customer tells of a payment in the store's own way. */
export interface CustomOptionAnswer {
  /** A data URL, or empty. */
  image: string;
  optionName: string;
  textDetails: string;
}

declare global {
  interface BusTopics {
    // the customer pays an order that isn't written yet
    'order:ac_payWithCash': [order: PayableOrder];
    'order:ac_modeSetToCashSuccess': [];
    'order:ac_completePaymentWithWallet': [order: PayableOrder];
    'order:ac_completePaymentWithWalletSuccess': [];
    'order:ac_payWithPaytm': [order: PayableOrder];
    'order:ac_payWithRazorPay': [order: PayableOrder, keyId: string, method: RazorpayMethod];
    'order:ac_payWithUPIManual': [order: PayableOrder, upiManual: UpiManual];
    'order:ac_payWithCustomOption': [order: PayableOrder, customOption: CustomOption];

    // the customer has paid an order, written by whichever way, outside the app
    'order:ac_completeUPIManualPayment': [order: PayableOrder, screenshot: string];
    'order:ac_completeCustomOptionPayment': [order: PayableOrder, userResponse: CustomOptionAnswer];
  }
}
