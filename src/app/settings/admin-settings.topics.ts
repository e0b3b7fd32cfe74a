import type { PaymentInfoSettings } from '../payment/payment-settings';
import type { AppLinks, InvoiceSettings, StorePolicies, StoreSettings } from './store-settings';

declare global {
  interface BusTopics {
    'admin-settings:saveSettingsData': [
      store: StoreSettings,
      invoice: InvoiceSettings,
      app: AppLinks,
    ];
    'admin-settings:saveSettingsDataSuccess': [];
    'admin-settings:getSettingsData': [];
    'admin-settings:publishSettingsData': [store?: StoreSettings];
    'admin-settings:getInvoiceData': [];
    'admin-settings:publishInvoiceData': [invoice?: InvoiceSettings];
    'admin-settings:getAppData': [];
    'admin-settings:publishAppData': [app?: AppLinks];
    'admin-settings:getPaymentInfoData': [];
    'admin-settings:publishPaymentInfoData': [info?: PaymentInfoSettings];
    'admin-settings:saveTermsAndPrivacy': [policies: Pick<StorePolicies, 'terms' | 'privacy'>];
    'admin-settings:saveTermsAndPrivacySuccess': [];
    'admin-settings:getTermsAndPrivacyData': [];
    'admin-settings:publishTermsAndPrivacyData': [policies?: StorePolicies];
  }

  interface StoredValues {
    /** The app's listings, for sharing and rating it. */
    appUrls: AppLinks;
  }
}
