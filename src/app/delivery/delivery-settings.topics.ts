import type { DeliverySettings } from './delivery-settings';

declare global {
  interface StoredValues {
    deliverySettings: Pick<DeliverySettings, 'isAllowAllPincodes'>;
    /** Whether the store delivers to the customer's pincode, as checked at sign-in. */
    checkPincode: boolean;
  }
}
