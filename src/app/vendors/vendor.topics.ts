import type { EditedVendor, MultiVendorSettings, StoredVendor, UserPlace } from './vendor';

declare global {
  interface BusTopics {
    'vendor:saveVendor': [vendor: EditedVendor, opened?: EditedVendor];
    'vendor:vendorSaved': [];
    'vendor:deleteVendor': [id: string];
    'vendor:vendorDeleted': [];
    'vendor:getAllVendors': [];
    'vendor:publishAllVendors': [vendors: StoredVendor[]];

    'vendor:getActiveStatus': [];
    'vendor:publishActiveStatus': [settings: MultiVendorSettings | undefined];
    'vendor:toggleMultiVendorActive': [active: boolean];
    'vendor:multiVendorActiveChanged': [];
  }
  interface StoredValues {
    userPlace: UserPlace;
  }
}
