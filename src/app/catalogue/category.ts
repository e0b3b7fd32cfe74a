import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

/** A subcategory, `categories/{categoryId}/subcategories/{id}`. */
export interface Subcategory {
  id: string;
  name: string;
  /** Whether customers see the category. */
  status: boolean;
  /** HTML that appears above the category's products. */
  description?: string;
  /** Determines the store's own sort order, newest first. */
  sortedAt?: DateLike;
  image?: Partial<StoredImage>;
  /** A picture above the category's products. */
  banner?: Partial<StoredImage>;
}

/** A top-level category, `categories/{id}`. */
export interface Category extends Subcategory {
  /** The regions in which the category is offered. */
  regionId?: string[];
  image?: Partial<StoredImage> & { size?: number };
  /** Whether a tap opens the subcategories instead of the products. */
  isSubcategories?: boolean;
}
