import type { DeliverySettings } from './delivery-settings';

declare global {
  interface StoredValues {
    deliverySettings: DeliverySettings;
    /** The customer's pincode was found deliverable at sign-in. */
    checkPincode: boolean;
  }
}
