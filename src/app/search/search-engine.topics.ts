import type { ProductWithId } from '../catalogue/product';
import type { SearchType } from './search-engine.service';

declare global {
  interface StoredValues {
    /** What the store gave this person for searching. */
    searchKey: { key: string; createdAt: string };
  }

  // Pages count from 0; every answer holds all that the search has found so far.
  interface BusTopics {
    'search-engine:alogoliaSearchProducts': [text: string, page: number, type: SearchType];
    'search-engine:productSearchResults': [products: ProductWithId[]];
    'search-engine:noSearchProductsAvailable': [];
    'search-engine:noMoreSearchProducts': [];
    'search-engine:searchFailed': [];

    'search-engine:algoliaSearchProductsInCategory': [
      text: string,
      page: number,
      type: SearchType,
      categoryId: string,
    ];
    'search-engine:productCategorySearchResults': [products: ProductWithId[]];
    'search-engine:noCategorySearchProductsAvailable': [];
    'search-engine:noMoreCategorySearchProducts': [];

    /** Answered by "product:publishProductsForAdminProducts". */
    'search-engine:alogoliaSearchProductsForAdmin': [text: string, page: number, type: SearchType];
    'search-engine:noAdminSearchProductsAvailable': [];
    'search-engine:noMoreAdminSearchProducts': [];

    'search-engine:alogoliaSearchProductsToCreateOrder': [
      text: string,
      page: number,
      type: SearchType,
    ];
    'search-engine:publishProductsToCreateOrder': [products: ProductWithId[]];
    /** Also when there are no more. */
    'search-engine:noProductsAvailableToCreateOrder': [];
  }
}
