import type { Product, ProductRecord, ProductWithId } from './product';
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

    'product:getProductsForCategory': [categoryId: string];
    'product:publishProductsForCategory': [products: ProductWithId[]];
    'product:noProducts': [];
    'product:getProductsForSubcategory': [subcategoryId: string];
    'product:publishProductsForSubcategory': [products: ProductWithId[]];
    'product:noProductsForSubcategory': [];

    'product:getProductWithId': [id: string];
    'product:publishgetProductWithId': [product?: Product];
    'product:getOutOfStockProducts': [];
    'product:publishOutOfStockProducts': [products: ProductWithId[]];
    'product:removeOutOfStockSub': [];
  }
}
