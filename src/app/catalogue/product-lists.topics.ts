import type { ProductRecord, ProductWithId } from './product';

declare global {
  interface BusTopics {
    /** All that the listing holds so far. */
    'product:publishProducts': [products: ProductWithId[]];
    'product:noProductAvailable': [];
    'product:productsLimitReached': [];

    'product:getProductsForAdminProducts': [];
    /** One page. */
    'product:publishProductsForAdminProducts': [products: ProductRecord[]];
    'product:noProductsAvailable': [];
    'product:productsForAdminProductsLimitReached': [];
    'product:previousProductsForAdminProductsLimitReached': [];
  }
}
