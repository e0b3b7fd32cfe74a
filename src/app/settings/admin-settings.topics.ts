import type { PaymentInfoSettings } from '../payment/payment-settings';
import type { AppLinks } from './store-settings';

declare global {
  interface BusTopics {
    'admin-settings:publishPaymentInfoData': [info?: PaymentInfoSettings];
  }

  interface StoredValues {
    /** The app's listings, for sharing and rating it. */
    appUrls: AppLinks;
  }
}
