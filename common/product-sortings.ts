/** How customers can sort a product list, besides the store's own sort order. */
export const PRODUCT_SORTINGS = [
  { label: 'sort_price_high_to_low', by: 'discountedPrice', order: 'desc' },
  { label: 'sort_price_low_to_high', by: 'discountedPrice', order: 'asc' },
  { label: 'sort_discount', by: 'discount', order: 'desc' },
  { label: 'sort_name', by: 'nameToSearch', order: 'asc' },
] as const;

export type ProductSorting = Pick<(typeof PRODUCT_SORTINGS)[number], 'by' | 'order'>;

/** Returns the name of an index in Algolia, which needs one for each sort order. */
export const sortedIndexName = (index: string, { by, order }: ProductSorting) =>
  `${index}_${by}_${order}`;
