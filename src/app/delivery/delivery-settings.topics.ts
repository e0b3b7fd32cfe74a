import type { CheckoutPrices, PricedLine } from '../../../common/money.ts';
import type { CustomDeliveryOption, DeliverySettings, ManageSlotsDay } from './delivery-settings';

declare global {
  interface BusTopics {
    'delivery-settings:getDeliverySettingsData': [];
    'delivery-settings:publishDeliverySettingsData': [settings?: DeliverySettings];
    'delivery-settings:getOrderPaymentDetails': [
      address: object | undefined,
      products: PricedLine[],
      isGstApplicable: boolean,
      customDeliverySettings?: CustomDeliveryOption,
      additionalInfo?: object,
    ];
    'delivery-settings:publishOrderPaymentDetails': [prices: CheckoutPrices<PricedLine>];
    'delivery-settings:getManageSlots': [];
    'delivery-settings:publishManageSlots': [days: (ManageSlotsDay & { id: string })[]];
  }

  interface StoredValues {
    deliverySettings: DeliverySettings;
    /** The customer's pincode was found deliverable at sign-in. */
    checkPincode: boolean;
  }
}
