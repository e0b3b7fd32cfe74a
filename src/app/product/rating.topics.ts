import type { Product } from '../catalogue/product';
import type { OrderRating } from '../orders/order';
import type { ListedRating, ProductRating } from './product-rating';

declare global {
  interface BusTopics {
    /** `lineIndex` is the place of the rated line in the order, -1 when the rating doesn't come from an order. */
    'rating:submitRating': [
      rating: ProductRating,
      productId: string,
      lineIndex: number,
      orderDocId?: string,
    ];
    'rating:submitRatingSuccess': [];
    'rating:submitOrderRating': [rating: OrderRating, orderDocId: string];
    'rating:submitOrderRatingSuccess': [];

    /** Asks whether the customer may rate a product; "order-product" stands for a line of an own order. */
    'rating:checkProductBought': [productId: string, action?: string];
    /** False: not bought. */
    'rating:productChecked': [mayRate: boolean];
    /** The customer has rated it already. */
    'rating:productReviewed': [];

    'rating:getLimitedProductRatings': [productId: string];
    /** The newest three, and the product's summary when there are any. */
    'rating:limitedProductRatings': [ratings: ProductRating[], summary: Product['rating'] | null];
    'rating:getRatings': [productId: string];
    'rating:getMoreRatings': [productId: string];
    /** All that are loaded so far. */
    'rating:productRatings': [ratings: ListedRating[]];
    'rating:noMoreRatings': [];
  }
}
