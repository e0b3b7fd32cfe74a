import type { ProductRecord } from '../catalogue/product';

declare global {
  interface StoredValues {
    /** The names that were picked from the suggestions, oldest first. */
    recentSearches: string[];
  }

  interface BusTopics {
    /** Answered by "best-sellers:publishProductsForBestSellers" or "best-sellers:noProductsAvailable". */
    'search-engine:searchProductForBestSellers': [text: string];
    'search-engine:searchProductForCouponCodes': [text: string];
    'coupon-codes:publishProductsForCouponCodesModal': [products: ProductRecord[]];
    'coupon-codes:noProductsAvailableForModal': [];
  }
}
