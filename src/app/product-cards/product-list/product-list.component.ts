import { Component, computed, effect, inject, input, model, signal } from '@angular/core';
import type { LineInCart } from '../../cart/cart-line';
import { SharedNewService } from '../../core/shared-new.service';
import { CardActions, type CardProduct } from '../card-actions';
import { GeneralFaceComponent } from './general-face.component';

/** Products below each other, each with the card of its kind. */
@Component({
  selector: 'app-product-list',
  templateUrl: './product-list.component.html',
  imports: [GeneralFaceComponent],
})
export class ProductListComponent {
  /** What is deleted from the wishlist leaves the list. */
  readonly products = model<CardProduct[]>([]);
  readonly cartProducts = input<readonly LineInCart[]>([]);
  readonly listType = input<'shop' | 'search' | 'wishlist'>('shop');

  private readonly actions = inject(CardActions);

  /** Undefined until it is known, and nothing is drawn before. */
  protected readonly showProductPrices = signal<boolean | undefined>(undefined);
  /** The first line of each product. */
  protected readonly lines = computed(
    () =>
      new Map(
        this.cartProducts()
          .toReversed()
          .map((line) => [line.productId, line]),
      ),
  );

  /** After the first screen, rows are drawn one by one: a whole page at once would hold up the finger that scrolls. */
  private readonly drawn = signal(8);
  protected readonly rows = computed(() => this.products().slice(0, this.drawn()));

  constructor() {
    effect(() => {
      if (this.drawn() >= this.products().length) return;
      requestAnimationFrame(() => this.drawn.update((count) => count + 1));
    });
    void inject(SharedNewService)
      .showPrices()
      .then((shown) => this.showProductPrices.set(shown));
  }

  protected deleteWishlistPdt(product: CardProduct): void {
    this.actions.deleteWishlistPdt(product);
    this.products.update((products) => products.filter(({ id }) => id !== product.id));
  }
}
