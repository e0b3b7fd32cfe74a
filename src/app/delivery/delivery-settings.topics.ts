import type { DeliverySettings } from './delivery-settings';

declare global {
  interface StoredValues {
    deliverySettings: Pick<DeliverySettings, 'isAllowAllPincodes'>;
    /** Whether sign-in has found that the store delivers to the customer's pincode. */
    checkPincode: boolean;
  }
}
