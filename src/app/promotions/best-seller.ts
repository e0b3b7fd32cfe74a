import type { Product, ProductRecord } from '../catalogue/product';
import type { Moment } from '../core/dates';

/** A product of the best-seller list, `features/bestsellers/products/{productId}`. */
export interface BestSellerEntry {
  id: string;
  /** The product as it is now: the store renews this copy. */
  data: Product;
  /** The store's own order, newest first. */
  sortedAt: Moment;
}

/** A product that the administrator may add. */
export interface BestSellerChoice extends ProductRecord {
  /** It is in the list already. */
  isAdded: boolean;
}
