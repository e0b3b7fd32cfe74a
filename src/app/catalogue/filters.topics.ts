import type { AppliedFilters } from './filter-definition';
import type { SortOrder, SortedField } from './filters.service';
import type { ListingType } from './product-lists.service';

declare global {
  interface BusTopics {
    // These three answer like "product:getProducts" and "product:loadMoreProducts".
    'filters:sortByAttribute': [id: string, type: ListingType, by: SortedField, order: SortOrder];
    'filters:sortLoadMoreProducts': [
      id: string,
      type: ListingType,
      by: SortedField,
      order: SortOrder,
    ];
    /** The page counts from 0, which starts a new list. */
    'filters:filterByAttributes': [
      filters: AppliedFilters,
      id: string,
      type: ListingType,
      page: number,
      sort?: { by: SortedField; order: SortOrder },
    ];
    /** The sorted listing is no longer followed. */
    'product:removeSusbcriptions': [];
  }
}
