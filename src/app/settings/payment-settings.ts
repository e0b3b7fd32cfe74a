import type { ExtraCharge } from '../../../common/money.ts';
import type { AsTyped } from '../../../common/settings.ts';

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
  defaultGst?: number;
  /** Nothing or 0 means no minimum; the same for the maximum. */
  minOrderAmount?: number;
  maxOrderAmount?: number;
  isPackagingCharges?: boolean;
  packaging?: { label: string; price: number };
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

export type CustomOption = NonNullable<PaymentInfoSettings['custom']>;

/** What the customer tells of a payment in the store's own way. */
export interface CustomOptionAnswer {
  /** A data URL, or empty. */
  image: string;
  optionName: string;
  textDetails: string;
}

/** What the administrator sets in the app. */
export type PaymentInfoForm = Required<
  Omit<AsTyped<PaymentInfoSettings>, 'codPercentage' | 'custom' | 'extraCharge'>
>;

/** What phones may know of a provider, `payment/{name}`. The secrets lie apart, where no phone can read them. */
export interface GatewaySettings {
  active?: boolean;
  /** The names of keys that the owner has yet to set, noted by the store. */
  missing?: string[];
  /** Among others its fee, whose field `feeField` names. */
  [field: string]: unknown;
}
