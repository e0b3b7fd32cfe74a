import { changedFields } from '../core/form-values';
import type { PriceListEntry } from './price-list-entry';
import type { Product } from './product';

/** For a whole product: fills in the selling prices left empty, and what listings sort by, the lowest price and the largest discount. */
export function withDiscount(product: Product): Product {
  if (!product.isPriceList) {
    const { prodPrice = 0 } = product;
    const discountedPrice = product.discountedPrice ?? prodPrice;
    return { ...product, discountedPrice, discount: percentOff(prodPrice, discountedPrice) };
  }
  const priceList = (product.priceList ?? []).map((row) => ({
    ...row,
    discountedPrice: row.discountedPrice ?? row.price,
  }));
  return {
    ...product,
    priceList,
    discountedPrice: Math.min(...priceList.map((row) => row.discountedPrice)),
    discount: Math.max(...priceList.map((row) => percentOff(row.price, row.discountedPrice))),
  };
}

const percentOff = (price: number, reduced: number): number =>
  price ? Math.round(((price - reduced) / price) * 10_000) / 100 : 0;

/**
 * The list after somebody made `rows` of the `opened` ones, while others made it what is `stored` now. Each row keeps what
 * only the others changed: stock that was sold, a new price.
 */
export function mergedRows(
  rows: PriceListEntry[],
  opened: PriceListEntry[] = [],
  stored: PriceListEntry[] = [],
): PriceListEntry[] {
  const find = (list: PriceListEntry[], { weight }: PriceListEntry) =>
    list.find((row) => row.weight === weight);
  const merged = rows.flatMap((row) => {
    const [before, now] = [find(opened, row), find(stored, row)];
    if (!before) return row;
    return now ? { ...now, ...changedFields(before, row) } : [];
  });
  const added = stored.filter((row) => !find(opened, row) && !find(rows, row));
  // Between them they took all rows off; a product on a list needs one.
  return merged.length + added.length > 0 ? [...merged, ...added] : rows;
}
