import { type Signal, computed, linkedSignal, signal } from '@angular/core';
import type { PriceListEntry } from '../../../catalogue/price-list-entry';
import type { CardProduct } from '../../../product-cards/card-actions';

/** What the customer chooses of a product: one of its variants, and what is offered together with it. */
export class ProductChoices {
  /** The sets of variants among which the customer chooses first; those without names are one. */
  readonly groups = computed(() => {
    const { groups = [] } = this.product()?.variantGroups ?? {};
    return groups.some(({ name }) => name) ? groups : [];
  });
  /** Every product starts with its first group of variants, and with the first of the group. */
  readonly currentGroupIndex = linkedSignal({ source: () => this.product(), computation: () => 0 });
  readonly currentVariantIndex = linkedSignal(() => {
    const { priceList = [] } = this.product() ?? {};
    const first = this.groups()[this.currentGroupIndex()]?.variants[0];
    return Math.max(
      0,
      priceList.findIndex(({ weight }) => weight === first),
    );
  });
  /** The chosen row of the price list; nothing for a product without variants. */
  readonly row = computed<PriceListEntry | undefined>(() => {
    const product = this.product();
    return product?.isPriceList ? product.priceList?.[this.currentVariantIndex()] : undefined;
  });

  /** In the order of the choice. */
  readonly selectedBundleProducts = signal<CardProduct[]>([]);

  constructor(private readonly product: Signal<CardProduct | null | undefined>) {}

  /** Only the rows of the chosen group are offered. */
  showVariant({ weight }: PriceListEntry): boolean {
    const group = this.groups()[this.currentGroupIndex()];
    return !group || group.variants.includes(weight);
  }
}
