import type { ProductSorting } from '../../../common/product-sortings.ts';
import type { Product } from './product';

type Value = number | string | null | undefined;

/**
 * Sorts by the prices that this customer sees, while the database sorts by the prices without deals. Products without a price
 * always come last.
 */
export class ListingSorting {
  constructor(private readonly by: ProductSorting) {}

  readonly compare = (one: Product, other: Product): number =>
    this.compareValues(this.valueOf(one), this.valueOf(other));

  /**
   * Whether the product comes before everything that hasn't been read yet. `last` is the stored form of the product that was read
   * last.
   */
  isDue(product: Product, last: Product | undefined): boolean {
    const edge = last?.[this.by.by];
    if (!edge) return this.by.order === 'desc';
    return this.compareValues(this.valueOf(product), edge) <= 0;
  }

  private valueOf(product: Product): Value {
    if (this.by.by !== 'discountedPrice' || !product.isPriceList) return product[this.by.by];
    const prices = (product.priceList ?? []).map(({ discountedPrice }) => discountedPrice || 0);
    return prices.filter(Boolean).toSorted((a, b) => a - b)[0];
  }

  private compareValues(one: Value, other: Value): number {
    if (one === other) return 0;
    if (!one || !other) return one ? -1 : 1;
    return one < other === (this.by.order === 'asc') ? -1 : 1;
  }
}
