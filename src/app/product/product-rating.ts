import type { RatingRecord } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { OrderLine } from '../orders/order';

/** What a customer says of a product, `products/{id}/ratings/{uid}`. */
export interface ProductRating extends RatingRecord {
  review: string;
  /** While the rating is being made, their addresses are data URLs. */
  photos?: Partial<StoredImage>[];
  createdAt: Moment;
}

/** Whether one of the orders holds the product, in any of its colours. */
export const hasOrderedProduct = (
  productId: string,
  orders: { products: Pick<OrderLine, 'productId' | 'parentProductId'>[] }[],
): boolean =>
  orders.some(({ products }) =>
    products.some((line) => [line.productId, line.parentProductId].includes(productId)),
  );
