import { computed, inject, signal } from '@angular/core';
import type { PriceListEntry } from '../../../catalogue/price-list-entry';
import type { Product, ProductWithId } from '../../../catalogue/product';
import { SharedService } from '../../../core/shared.service';
import { type CardProduct, checkPdtStock } from '../../../product-cards/card-actions';
import { WidgetsService } from '../../../widgets/widgets.service';
import type ProductDetailsPage from './product-details.page';

/** Of a product with variants the first one goes along. */
const canGoAlong = (product: ProductWithId): boolean =>
  product.status !== false &&
  !product.inactiveByVendor &&
  !checkPdtStock({ ...product, priceList: product.priceList?.slice(0, 1) });

/** What the customer chooses of a product: one of its options, a variant, and what is offered together with it. */
export class Choices {
  private readonly shared = inject(SharedService);
  private readonly widgets = inject(WidgetsService);

  readonly currentVariantIndex = signal(0);
  readonly currentGroupIndex = signal(0);
  /** The chosen row of the price list; nothing for a product without variants. */
  readonly row = computed<PriceListEntry | undefined>(() => {
    const product = this.page.data();
    return product?.isPriceList ? product.priceList?.[this.currentVariantIndex()] : undefined;
  });

  /** Offered together with the product. */
  readonly bundleProducts = signal<CardProduct[]>([]);
  /** Those that the customer wants, in the order of the choice. */
  readonly selectedBundleProducts = signal<CardProduct[]>([]);

  constructor(private readonly page: ProductDetailsPage) {}

  // ---- options

  async onClickOption(oid: string): Promise<void> {
    this.page.ordering.currentQuantity.set(1);
    this.page.oid.set(oid);
    await this.shared.presentLoading(waitAtMost);
    await this.page.readOption();
  }

  async onClickDefaultOption(): Promise<void> {
    this.page.ordering.currentQuantity.set(1);
    if (!this.page.oid()) return;
    this.page.oid.set('');
    await this.shared.presentLoading(waitAtMost);
    await this.page.readMainProduct();
  }

  // ---- variants

  /** A product starts with its first row, or with the first of its first group. */
  prepareDataForVaraintGroups(product: Product): void {
    this.currentVariantIndex.set(0);
    this.chooseGroup(product, 0);
  }

  onClickVariantGroup(index: number): void {
    this.chooseGroup(this.page.data()!, index);
  }

  private chooseGroup({ variantGroups, priceList = [] }: Product, index: number): void {
    this.currentGroupIndex.set(index);
    const first = variantGroups?.groups?.[index]?.variants[0];
    const row = priceList.findIndex(({ weight }) => weight === first);
    if (row !== -1) this.currentVariantIndex.set(row);
  }

  /** Only the rows of the chosen group are offered. */
  showVariant({ weight }: PriceListEntry): boolean {
    const groups = this.page.data()?.variantGroups?.groups ?? [];
    return groups.length === 0 || groups[this.currentGroupIndex()].variants.includes(weight);
  }

  // ---- what goes with it

  async checkForBundleProducts({ bundleProducts }: Product): Promise<void> {
    const { active, products = [] } = bundleProducts ?? {};
    const ids = active ? products.map(({ id }) => id) : [];
    const found = await this.widgets.getMultipleTaggedItems<Product>(ids, 'products');
    const inStock = ids
      .map((id) => found.find((product) => product.id === id))
      .filter((product): product is ProductWithId => !!product && canGoAlong(product));
    this.bundleProducts.set(
      await Promise.all(inStock.map((product) => this.page.prepareProductData(product))),
    );
    // Another product offers others.
    this.selectedBundleProducts.update((chosen) => chosen.filter(({ id }) => ids.includes(id)));
  }

  isBundleProductSelected({ id }: CardProduct): boolean {
    return this.selectedBundleProducts().some((product) => product.id === id);
  }

  selectBundleProduct(product: CardProduct): void {
    const { maxProducts } = this.page.mainProduct()?.bundleProducts ?? {};
    if (maxProducts && this.selectedBundleProducts().length >= maxProducts) {
      void this.shared.presentAlert(`Maximum ${maxProducts} can be added to the cart.`);
      return;
    }
    this.selectedBundleProducts.update((chosen) => [...chosen, product]);
  }

  removeBundleProduct({ id }: CardProduct): void {
    this.selectedBundleProducts.update((chosen) => chosen.filter((product) => product.id !== id));
  }
}

/** An option that can't be read must not block the screen. */
const waitAtMost = 12_000;
