import type { AppliedFilters, FilterDefinition, NewFilter } from './filter-definition';
import type { FiltersFeature, SortOrder, SortedField } from './filters.service';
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

    'filters:getActiveStatus': [];
    'filters:publishActiveStatus': [feature?: FiltersFeature];
    'filters:toggleFiltersActive': [active: boolean];
    'filters:filtersActiveChanged': [];

    'filters:getAllFilters': [];
    'filters:publishAllFilters': [filters: FilterDefinition[]];
    'filters:getAllActiveFilters': [];
    'filters:publishAllActiveFilters': [filters: FilterDefinition[]];
    /** Of a definition that has an id, what differs from `opened` is written. */
    'filters:saveFilter': [filter: NewFilter, opened?: NewFilter];
    'filters:filterSaved': [];
    'filters:toggleSingleFilterActive': [active: boolean, id: string];
    'filters:singleFilterActiveChanged': [];
    'filters:deleteFilter': [id: string];
    'filters:filterDeleted': [];
  }
}
