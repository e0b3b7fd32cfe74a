import type { ProductSorting } from '../../../common/product-sortings.ts';
import type { Product } from './product';

type SortValue = number | string | null | undefined;

/**
 * Sorts by the prices that this customer sees, while the database sorts by the prices without deals. Products without a price
 * always come last.
 */
export class ListingSorting {
  constructor(private readonly sorting: ProductSorting) {}

  readonly compare = (one: Product, other: Product): number =>
    this.compareValues(this.sortValueOf(one), this.sortValueOf(other));

  /**
   * Whether the product comes before everything that hasn't been read yet. `lastProduct` is the stored form of the product that
   * was read last.
   */
  isSortedBefore(product: Product, lastProduct: Product | undefined): boolean {
    const lastValue = lastProduct?.[this.sorting.by];
    if (!lastValue) return this.sorting.order === 'desc';
    return this.compareValues(this.sortValueOf(product), lastValue) <= 0;
  }

  private sortValueOf(product: Product): SortValue {
    if (this.sorting.by !== 'discountedPrice' || !product.isPriceList)
      return product[this.sorting.by];
    const prices = (product.priceList ?? []).map(({ discountedPrice }) => discountedPrice || 0);
    return prices.filter(Boolean).toSorted((a, b) => a - b)[0];
  }

  private compareValues(one: SortValue, other: SortValue): number {
    if (one === other) return 0;
    if (!one || !other) return one ? -1 : 1;
    return one < other === (this.sorting.order === 'asc') ? -1 : 1;
  }
}
