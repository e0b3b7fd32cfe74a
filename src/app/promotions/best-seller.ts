import type { Product } from '../catalogue/product';
import type { DateLike } from '../core/language/dates';

/** A product of the best-seller list, `features/bestsellers/products/{productId}`. */
export interface BestSellerEntry {
  id: string;
  /** A copy of the product, which the server keeps up to date. */
  data: Product;
  /** Position in the list, which is sorted by this date, newest first. */
  sortedAt: DateLike;
}
