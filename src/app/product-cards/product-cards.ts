import { computed, effect, inject, signal } from '@angular/core';
import { type LineInCart, hasMinQty } from '../cart/cart-line';
import { SharedNewService } from '../core/shared-new.service';
import { RenderedRows } from '../core/ui/rendered-rows';
import type { CardProduct } from './card-actions';

/** What a list, a grid and a slider of cards have in common. For a field of theirs. */
export function injectCards(
  products: () => readonly CardProduct[],
  cartProducts: () => readonly LineInCart[],
) {
  /** Undefined until it is known, and nothing is drawn before. */
  const showProductPrices = signal<boolean | undefined>(undefined);
  const shared = inject(SharedNewService);
  effect(() => {
    // They are read again when somebody else looks at them.
    products();
    void shared.showPrices().then((shown) => showProductPrices.set(shown));
  });

  /** The first line of each product. A card's count must not change how often a subscription is delivered. */
  const lines = computed(
    () =>
      new Map(
        cartProducts()
          .filter(hasMinQty)
          .toReversed()
          .map((line) => [line.productId, line]),
      ),
  );

  const drawn = new RenderedRows(products, 4);

  return { showProductPrices, lines, drawn };
}
