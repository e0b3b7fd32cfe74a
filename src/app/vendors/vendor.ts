import type { PageSection } from '../../../common/home.ts';
import type { VendorRecord } from '../../../common/records.ts';
import type { StoredImage } from '../core/forms/image-upload';
import type { Moment } from '../core/language/dates';

export interface Vendor extends VendorRecord {
  details?: string;
  /** Of the last save. */
  createdAt: Moment;
  image?: Partial<StoredImage>;
  /** The vendor's own page; without sections customers get the vendor's goods. */
  sections?: PageSection[];
  regionId?: string;
  vendorAddress?: { lat?: number; lng?: number; address?: string; city?: string };
  /** The vendor's goods are ordered alone. */
  isExclusive?: boolean;

  // what the vendor may do
  /** New products are on sale at once. */
  approveAllProducts?: boolean;
  /** Ids of categories and subcategories, and of brands. */
  categories?: string[];
  brands?: string[];
  showUserDetails?: boolean;
}

export type StoredVendor = Vendor & { id: string };

/** Where a customer's tap on a vendor leads: to the vendor's own page or, without one, to the vendor's goods. */
export function vendorRoute(vendorId?: string, vendor?: Vendor, name?: string) {
  const screen = vendor?.sections?.length ? 'vendor-info' : 'shop';
  const vendorName = vendor?.displayName || vendor?.name || name;
  // The id makes it another address than that of the screen where the vendor may stand.
  return { route: [screen, { vendorId }], state: { vendorId, vendorName } };
}

/** What the editor shows. */
export type EditedVendor = Pick<Vendor, 'active' | 'details' | 'email' | 'name' | 'phone'>;

/** What holds for this run. */
export interface VendorSettings {
  isMultiVendorAvailable: boolean;
  showVendorInfo: boolean;
  multipleVendorInvoices: boolean;
  vendorBasedOnKm: boolean;
  /** In kilometres. */
  vendorDistance?: number;
}

/** Where the customer wants the goods, for vendors by distance. */
export interface UserPlace {
  /** Its name; empty when none is chosen. */
  place: string;
  lat?: number;
  lng?: number;
}
