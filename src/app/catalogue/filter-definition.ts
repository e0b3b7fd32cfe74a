import type { Product } from './product';
import { changeEntry } from '../core/data/change-entry';

/** A filter that the store offers to customers, `features/filters/list/{id}`. */
export interface FilterDefinition {
  id: string;
  /** Products store their values for this filter under its name. */
  name: string;
  values: string[];
  /** Whether the filter is shown to customers and in the product editor. */
  active: boolean;
  /** The categories and subcategories that offer the filter; undefined means all. */
  categories?: string[];
  /** The brands that offer the filter; undefined means all. */
  brands?: string[];
}

/** The fields that the filter's editor saves. */
export type EditedFilter = Omit<FilterDefinition, 'id'>;

/**
 * A filter with its ticked values. `active` means that a customer has its section open, or that it applies to the edited product.
 */
export interface AdminFilterChoice extends Omit<FilterDefinition, 'values'> {
  values: { value: string; isChecked: boolean }[];
}

/**
 * Returns a product's values after the staff have chosen among these filters. Keeps what they couldn't see: filters that are
 * switched off, and values that a filter no longer has.
 */
export function mergeFilterChoices(
  previousValues: Record<string, string[]> = {},
  choices: AdminFilterChoice[],
): Record<string, string[]> {
  const shownNames = choices.map(({ name }) => name);
  const hiddenFilters = Object.entries(previousValues).filter(
    ([name]) => !shownNames.includes(name),
  );
  const chosenFilters = choices
    .filter(({ active }) => active)
    .map(({ name, values }): [string, string[]] => {
      const unlistedValues = previousValues[name]?.filter(
        (value) => !values.some((one) => one.value === value),
      );
      const tickedValues = values.filter(({ isChecked }) => isChecked).map(({ value }) => value);
      return [name, [...(unlistedValues ?? []), ...tickedValues]];
    });
  return Object.fromEntries([...hiddenFilters, ...chosenFilters]);
}

/** Returns the list with one entry's `key` switched on or off. */
export const toggleEntry = <Key extends string, T extends Record<Key, boolean>>(
  list: T[],
  index: number,
  key: Key,
): T[] => changeEntry(list, index, (entry) => ({ ...entry, [key]: !entry[key] }));

/** Returns the filters with one value ticked or unticked. */
export const toggleFilterValue = (filters: AdminFilterChoice[], index: number, value: number) =>
  changeEntry(filters, index, (filter) => ({
    ...filter,
    values: toggleEntry(filter.values, value, 'isChecked'),
  }));

/** The upper price limit if the customer hasn't chosen any. */
export const noPriceLimit = 10_000_000_000_000;

/** The filters that a customer has chosen for a listing. */
export interface AppliedFilters {
  /** Whether any filter has been applied. */
  active: boolean;
  /** The chosen brands in a category's listing, or the chosen categories in a brand's listing. */
  parentFilterObj?: { type: 'brands' | 'categories'; ids: string[] };
  /** From 1 to `noPriceLimit` means any price. */
  priceRange: { lower: number; upper: number };
  /** In per cent. If the lowest is 0, any discount matches. */
  discountRange: [lowest: number, highest: number];
  /** In stars. If the lowest is 0, any rating matches. */
  ratingRange: [lowest: number, highest: number];
  adminFilters: AdminFilterChoice[];
}

/** An entry of the list in which a filter is linked to categories or brands. */
export interface CatalogPickItem {
  id: string;
  name: string;
  /** Whether the entry is ticked. */
  active: boolean;
  /** The subcategories, if the entry is a category. */
  sublist: { id: string; name: string; active: boolean }[];
}

/** Whether the product matches all chosen filters. */
export function matchesFilters(product: Product, filters: AppliedFilters): boolean {
  const { parentFilterObj: parentFilter, priceRange, discountRange, ratingRange } = filters;
  const { lower, upper } = priceRange;
  const asksForPrice = lower > 1 || upper < noPriceLimit;
  return (
    (!asksForPrice || isWithin(product.discountedPrice, [lower, upper])) &&
    // Products that cost more than their list price have a negative discount, so skip the check if any discount matches.
    (discountRange[0] === 0 || isWithin(product.discount, discountRange)) &&
    isWithin(product.rating?.average, ratingRange) &&
    (!parentFilter?.ids.length || hasCommonValue(product[parentFilter.type], parentFilter.ids)) &&
    filters.adminFilters.every(({ name, values }) => {
      const tickedValues = values.filter(({ isChecked }) => isChecked).map(({ value }) => value);
      return tickedValues.length === 0 || hasCommonValue(product.filters?.[name], tickedValues);
    })
  );
}

const isWithin = (value = 0, [lowest, highest]: [number, number]) =>
  lowest <= value && value <= highest;

const hasCommonValue = (values: string[] = [], wantedValues: string[]) =>
  values.some((value) => wantedValues.includes(value));
