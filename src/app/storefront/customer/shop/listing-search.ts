import { inject, signal } from '@angular/core';
import type { ProductWithId } from '../../../catalogue/product';
import { ProductDisplayService } from '../../../catalogue/product-display.service';
import type { CardProduct } from '../../../product-cards/card-actions';
import { isLongEnough } from '../../../search/long-enough';
import { SearchEngineService, type SearchType } from '../../../search/search-engine.service';

/** Of products with one name only the first is shown. */
const oncePerName = (products: ProductWithId[]) =>
  products.filter(
    ({ prodName }, position) =>
      products.findIndex((other) => other.prodName === prodName) === position,
  );

/** The search within a listing: its state, and what its field and the end of its results do. */
export class ListingSearch {
  private readonly display = inject(ProductDisplayService);
  private readonly engine = inject(SearchEngineService);

  readonly searchText = signal('');
  /** Undefined until the search is answered. */
  readonly searchProducts = signal<CardProduct[] | undefined>(undefined);
  readonly noMoreProducts = signal(false);
  /** What was found stands in the place of the listing. */
  readonly isActive = signal(false);
  private page = 0;

  /** A category's listing is searched within the category, every other one in the whole store. */
  constructor(private readonly categoryId: string) {}

  /** While it is typed, the search waits for a long enough text. */
  async searchInCatOrSubcat(text: string, isWhole = false): Promise<void> {
    // The field tells late of what was typed, maybe after "Enter".
    if (!isWhole && text === this.searchText()) return;
    this.searchText.set(text);
    this.isActive.set(isLongEnough(text, isWhole));
    this.searchProducts.set(undefined);
    this.noMoreProducts.set(false);
    this.page = 0;
    if (this.isActive()) await this.ask('new_search');
  }

  async loadMoreProductsInSearch(): Promise<void> {
    this.page += 1;
    await this.ask('existing_search');
  }

  private async ask(type: SearchType): Promise<void> {
    const text = this.searchText();
    const { status, products } = await this.engine.alogoliaSearchProducts(
      text,
      this.page,
      type,
      this.categoryId,
    );
    const found = await this.display.atCustomersPrices(oncePerName(products));
    // The customer may have typed on.
    if (text !== this.searchText()) return;
    if (status === 'no_more_products') return this.noMoreProducts.set(true);
    if (status !== 'available') {
      // Also when a further page couldn't be read: the next scrolling asks for it again.
      this.page = Math.max(0, this.page - 1);
      return this.searchProducts.update((shown = []) => shown);
    }
    const before = this.searchProducts()?.length;
    this.searchProducts.set(found);
    // Without a new name the list doesn't grow, and nobody could scroll on.
    if (found.length === before) await this.loadMoreProductsInSearch();
  }
}
