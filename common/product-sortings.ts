/** How a customer can sort a listing, but for the store's own order. */
export const PRODUCT_SORTINGS = [
  { label: 'sort_price_high_to_low', by: 'discountedPrice', order: 'desc' },
  { label: 'sort_price_low_to_high', by: 'discountedPrice', order: 'asc' },
  { label: 'sort_discount', by: 'discount', order: 'desc' },
  { label: 'sort_name', by: 'nameToSearch', order: 'asc' },
] as const;

export type ProductSorting = Pick<(typeof PRODUCT_SORTINGS)[number], 'by' | 'order'>;

/** Algolia needs an index for each order: this one's name. */
export const sortedIndexName = (index: string, { by, order }: ProductSorting) =>
  `${index}_${by}_${order}`;
