import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

/** A subcategory, `categories/{categoryId}/subcategories/{id}`. */
export interface Subcategory {
  id: string;
  name: string;
  /** Customers see it. */
  status: boolean;
  /** HTML at the head of its listing. */
  description?: string;
  /** The store's own order, newest first. */
  sortedAt?: Moment;
  image?: Partial<StoredImage>;
  /** Above its listing. */
  banner?: Partial<StoredImage>;
}

/** A top-level category, `categories/{id}`. */
export interface Category extends Subcategory {
  /** The regions that offer it. */
  regionId?: string[];
  image?: Partial<StoredImage> & { size?: number };
  /** A tap opens its subcategories instead of its products. */
  isSubcategories?: boolean;
}
