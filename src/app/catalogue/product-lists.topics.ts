import type { ProductRecord, ProductWithId } from './product';
import type { ListingType } from './product-lists.service';

declare global {
  interface BusTopics {
    'product:getProducts': [id: string, type: ListingType];
    'product:loadMoreProducts': [id: string, type: ListingType];
    /** All that the listing holds so far. */
    'product:publishProducts': [products: ProductWithId[]];
    'product:noProductAvailable': [];
    'product:productsLimitReached': [];

    'product:getProductsForAdminProducts': [];
    'product:loadMoreProductsForAdminProducts': [];
    'product:loadPreviousProductsForAdminProducts': [];
    /** One page. */
    'product:publishProductsForAdminProducts': [products: ProductRecord[]];
    'product:noProductsAvailable': [];
    'product:productsForAdminProductsLimitReached': [];
    'product:previousProductsForAdminProductsLimitReached': [];
  }
}
