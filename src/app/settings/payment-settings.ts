import type { PaymentSettings } from '../../../common/records.ts';
import type { SettingsInput } from '../../../common/settings.ts';

export type UpiManual = NonNullable<PaymentSettings['upiManual']>;
export type CustomOption = NonNullable<PaymentSettings['custom']>;

/** What the customer tells of a payment in the store's own way. */
export interface CustomPaymentDetails {
  /** A data URL, or empty. */
  image: string;
  optionName: string;
  textDetails: string;
}

/** What the administrator sets in the app. */
export type PaymentInfoForm = Required<
  Omit<SettingsInput<PaymentSettings>, 'codPercentage' | 'custom' | 'extraCharge'>
>;

/** What phones may know of a provider, `payment/{name}`. The secrets lie apart, where no phone can read them. */
export interface GatewaySettings {
  active?: boolean;
  /** The names of keys that the owner has yet to set, noted by the store. */
  missing?: string[];
  /** Among others its fee, whose field `feeField` names. */
  [field: string]: unknown;
}
