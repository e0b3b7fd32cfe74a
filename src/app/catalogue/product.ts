import type { ProductField } from '../../../common/product-fields.ts';
import type { ProductRecord } from '../../../common/records.ts';
import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { PriceListEntry } from './price-list-entry';

/**
 * A product with the fields that the app's screens need. The editor writes them; the server adds small copies of the pictures.
 */
export interface Product extends ProductRecord {
  /** The name in lower case. */
  nameToSearch?: string;
  /** HTML. */
  prodDesc?: string;
  searchKeywords?: string[];
  /** In per cent; the largest discount if there is a price list. */
  discount?: number;
  /** The price at which the store buys the product. */
  purchasePrice?: number | null;
  stockAttributes?: { expiryDate?: DateLike; manufacturedDate?: DateLike; shelfLife?: string };

  // variants and colours
  priceList?: PriceListEntry[];
  /** If this is set, the product's page shows one group of variants at a time. */
  variantGroups?: { groups: { name?: string; variants: string[] }[] };
  /** "child" if the product is an option of the product `parentId`. */
  ptype?: string;
  parentId?: string;

  // where it is listed, and what it is
  /** "veg" or "non-veg". The picture of this mark is `assets/img/{foodType}.jpg`. */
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
  /** Whether the store allows a vendor's product to be sold. */
  approved?: boolean;
  createdAt?: DateLike;
  updatedAt?: DateLike;
  /** Determines the store's own sort order, newest first. */
  sortedAt?: DateLike;
  images?: (StoredImage & { imageId?: string })[];
}

/** If this doesn't compile, add the new field to `productFields`. The server would otherwise remove it from vendors' products. */
export type StoredProductField = KnownField<keyof Product>;
type KnownField<Field extends ProductField> = Field;

export type ProductWithId = Product & { id: string };

/** A product as the staff's lists and the search return it. */
export interface ProductEntry {
  id: string;
  data: Product;
}
