import type { RatingRecord } from '../../../common/records.ts';
import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { OrderLine } from '../orders/order';

/** A customer's rating of a product, `products/{id}/ratings/{uid}`. */
export interface ProductRating extends RatingRecord {
  review: string;
  /** Until the rating is saved, the URLs are data URLs. */
  photos?: Partial<StoredImage>[];
  createdAt: DateLike;
}

/** Whether one of the orders contains the product or one of its options. */
export const hasOrderedProduct = (
  productId: string,
  orders: { products: Pick<OrderLine, 'productId' | 'parentProductId'>[] }[],
): boolean =>
  orders.some(({ products }) =>
    products.some((line) => [line.productId, line.parentProductId].includes(productId)),
  );
