import type { DeliverySettings } from './delivery-settings';

declare global {
  interface StoredValues {
    deliverySettings: Pick<DeliverySettings, 'isAllowAllPincodes'>;
    /** The customer's pincode was found deliverable at sign-in. */
    checkPincode: boolean;
  }
}
