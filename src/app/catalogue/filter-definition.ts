import type { Product } from './product';

/** A filter that the store offers in its listings, `features/filters/list/{id}`. */
export interface FilterDefinition {
  id: string;
  /** Also the key of a product's values for it. */
  name: string;
  values: string[];
  /** Customers and the product editor see it. */
  active: boolean;
  /** The categories and subcategories whose listings offer it; all when absent. */
  categories?: string[];
  /** The brands whose listings offer it; all when absent. */
  brands?: string[];
}

/** What the editor saves. */
export type NewFilter = Omit<FilterDefinition, 'id'>;

/** A definition as a customer ticks it; `active` tells whether its section is open. */
export interface AdminFilterChoice extends Omit<FilterDefinition, 'values'> {
  values: { value: string; isChecked: boolean }[];
}

/** The list with the mark of one entry turned over. */
export const withToggledEntry = <Key extends string, T extends Record<Key, boolean>>(
  list: T[],
  index: number,
  key: Key,
): T[] => list.with(index, { ...list[index], [key]: !list[index][key] });

/** The filters with a value of one of them ticked or unticked. */
export const withToggledValue = (filters: AdminFilterChoice[], index: number, value: number) =>
  filters.with(index, {
    ...filters[index],
    values: withToggledEntry(filters[index].values, value, 'isChecked'),
  });

/** The upper price of a customer who named none. */
export const noPriceLimit = 10_000_000_000_000;

/** What a customer narrows a listing by. */
export interface AppliedFilters {
  /** Something was applied. */
  active: boolean;
  /** The brands of a category's listing, or the categories of a brand's. */
  parentFilterObj?: { type: 'brands' | 'categories'; ids: string[] };
  /** From 1 to `noPriceLimit` asks for no price. */
  priceRange: { lower: number; upper: number };
  /** Per cent; from 0 asks for no discount. */
  discountRange: [lowest: number, highest: number];
  /** Stars; from 0 asks for no rating. */
  ratingRange: [lowest: number, highest: number];
  adminFilters: AdminFilterChoice[];
}

/** A line of the picker that links a filter to categories or brands. */
export interface CatalogPickItem {
  id: string;
  name: string;
  /** Ticked. */
  active: boolean;
  /** A category's subcategories. */
  sublist: { id: string; name: string; active: boolean }[];
}

/** Whether a listing that is narrowed so still shows the product. */
export function matchesFilters(product: Product, filters: AppliedFilters): boolean {
  const { parentFilterObj: parent, priceRange, discountRange, ratingRange } = filters;
  const { lower, upper } = priceRange;
  const asksForPrice = lower > 1 || upper < noPriceLimit;
  return (
    (!asksForPrice || isWithin(product.discountedPrice, [lower, upper])) &&
    // One that sells above its list price has a discount below 0.
    (discountRange[0] === 0 || isWithin(product.discount, discountRange)) &&
    isWithin(product.rating?.average, ratingRange) &&
    (!parent?.ids.length || sharesOne(product[parent.type], parent.ids)) &&
    filters.adminFilters.every(({ name, values }) => {
      const ticked = values.filter(({ isChecked }) => isChecked).map(({ value }) => value);
      return ticked.length === 0 || sharesOne(product.filters?.[name], ticked);
    })
  );
}

const isWithin = (value = 0, [lowest, highest]: [number, number]) =>
  lowest <= value && value <= highest;

const sharesOne = (values: string[] = [], wanted: string[]) =>
  values.some((value) => wanted.includes(value));
