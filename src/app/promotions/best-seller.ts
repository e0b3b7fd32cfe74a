import type { Product } from '../catalogue/product';
import type { Moment } from '../core/language/dates';

/** A product of the best-seller list, `features/bestsellers/products/{productId}`. */
export interface BestSellerEntry {
  id: string;
  /** The product as it is now: the store renews this copy. */
  data: Product;
  /** The store's own order, newest first. */
  sortedAt: Moment;
}
