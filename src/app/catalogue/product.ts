import type { ProductRecord } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { PriceListEntry } from './price-list-entry';

/** What the app's screens need of a product beside its shared record. The editor writes it; the store adds the small pictures. */
export interface Product extends ProductRecord {
  /** The name in lower case. */
  nameToSearch?: string;
  /** HTML. */
  prodDesc?: string;
  searchKeywords?: string[];
  /** Per cent off, the largest of a price list. */
  discount?: number;
  /** What the store pays. */
  purchasePrice?: number | null;
  stockAttributes?: { expiryDate?: Moment; manufacturedDate?: Moment; shelfLife?: string };

  // variants and colours
  priceList?: PriceListEntry[];
  /** The details screen shows one group of rows at a time. */
  variantGroups?: { groups: { name?: string; variants: string[] }[] };
  /** "child" for such an option, whose product is `parentId`. */
  ptype?: string;
  parentId?: string;

  // where it is listed, and what it is
  /** The mark `assets/img/{foodType}.jpg`. */
  foodType?: string;
  bundleProducts?: {
    active?: boolean;
    title?: string;
    products?: { id: string }[];
    /** 0 means no limit. */
    maxProducts?: number;
  };
  rating?: { totalRatings?: number; average?: number };

  // state, times and pictures
  /** For a vendor's product: the store lets it be sold. */
  approved?: boolean;
  createdAt?: Moment;
  updatedAt?: Moment;
  /** The store's own order, newest first. */
  sortedAt?: Moment;
  images?: (StoredImage & { imageId?: string })[];
}

/** A product as lists hold it. */
export type ProductWithId = Product & { id: string };

/** A product as the staff's lists and pickers hold it. */
export interface ProductEntry {
  id: string;
  data: Product;
}
