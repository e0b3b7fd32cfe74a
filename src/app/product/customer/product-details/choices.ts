import { type Signal, computed, linkedSignal, signal } from '@angular/core';
import type { PriceListEntry } from '../../../catalogue/price-list-entry';
import type { CardProduct } from '../../../product-cards/card-actions';

/** The customer's choices on a product's page: a variant, and products of the bundle. */
export class ProductChoices {
  /** The groups that variants are divided into. Groups without names aren't offered as a choice. */
  readonly groups = computed(() => {
    const { groups = [] } = this.product()?.variantGroups ?? {};
    return groups.some(({ name }) => name) ? groups : [];
  });
  /**
   * Index of the chosen group. Returns to the first group when the product changes; `currentVariantIndex` then selects its first
   * variant.
   */
  readonly currentGroupIndex = linkedSignal({ source: () => this.product(), computation: () => 0 });
  readonly currentVariantIndex = linkedSignal(() => {
    const { priceList = [] } = this.product() ?? {};
    const first = this.groups()[this.currentGroupIndex()]?.variants[0];
    return Math.max(
      0,
      priceList.findIndex(({ weight }) => weight === first),
    );
  });
  /** The chosen variant; undefined for a product without variants. */
  readonly row = computed<PriceListEntry | undefined>(() => {
    const product = this.product();
    return product?.isPriceList ? product.priceList?.[this.currentVariantIndex()] : undefined;
  });

  /** The chosen products of the bundle, in the order in which they were chosen. */
  readonly selectedBundleProducts = signal<CardProduct[]>([]);

  constructor(private readonly product: Signal<CardProduct | null | undefined>) {}

  /** Whether a variant is offered: it has to belong to the chosen group. */
  showVariant({ weight }: PriceListEntry): boolean {
    const group = this.groups()[this.currentGroupIndex()];
    return !group || group.variants.includes(weight);
  }
}
