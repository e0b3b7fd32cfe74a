import type { ProductRecord } from './product';

declare global {
  interface BusTopics {
    'product:getProductsForAdminProducts': [];
    /** One page. */
    'product:publishProductsForAdminProducts': [products: ProductRecord[]];
    'product:noProductsAvailable': [];
    'product:productsForAdminProductsLimitReached': [];
    'product:previousProductsForAdminProductsLimitReached': [];
  }
}
