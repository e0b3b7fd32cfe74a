import type { ExtraCharge, Typed } from '../../../common/money.ts';

export interface UpiManual {
  active: boolean;
  upiId: string;
  /** The picture's address. */
  qrCode: string;
}

/** How the store takes orders and money, `payment/info`. The last group is kept by the store's owner. */
export interface PaymentInfoSettings {
  /** On: an order counts once it is paid. Off: the store confirms it first. */
  autoConfirmOrder?: boolean;
  gstNo?: string;
  defaultGst?: Typed;
  /** Nothing or 0 means no minimum; the same for the maximum. */
  minOrderAmount?: Typed;
  maxOrderAmount?: Typed;
  isPackagingCharges?: boolean;
  packaging?: { label: string; price: Typed };
  isGstApplicable?: boolean;
  panNo?: string;
  /** On unless it is false. */
  isCod?: boolean;
  upiManual?: UpiManual;
  generateInvoice?: boolean;

  /** The percentage of an order that may be paid in cash; 100 when absent. */
  codPercentage?: number;
  /** The store's own way to pay. */
  custom?: {
    active?: boolean;
    name?: string;
    details?: string;
    image?: { url: string };
    textMandatory?: boolean;
    imageMandatory?: boolean;
  };
  /** The fee for paying in cash. */
  extraCharge?: ExtraCharge;
}

// What phones may know of each gateway. The secrets lie apart, where no phone can read them.

export interface PaytmSettings {
  active?: boolean;
  merchantId?: string;
  extraChargePaytm?: ExtraCharge;
}

export interface RazorpaySettings {
  active?: boolean;
  /** The public key id; without it the gateway is off. */
  id?: string;
  extraChargeRazorpay?: ExtraCharge;
}

export interface StripeSettings {
  active?: boolean;
  publishableKey?: string;
  extraChargeStripe?: ExtraCharge;
}

export interface PaypalSettings {
  active?: boolean;
  client_id?: string;
  extraChargePaypal?: ExtraCharge;
}

export interface CashfreeSettings {
  active?: boolean;
  extraChargeCashfree?: ExtraCharge;
}

/** What the payment settings screen saves. The two secrets are empty unless a new one was typed. */
export interface PaymentSettingsForm extends Required<
  Omit<PaymentInfoSettings, 'codPercentage' | 'custom' | 'extraCharge'>
> {
  paytmActive: boolean;
  paytmMerchantId: string;
  paytmKey: string;
  razorpayActive: boolean;
  razorpayId: string;
  razorpayKeySecret: string;
}
