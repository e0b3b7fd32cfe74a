import { computed, inject, signal } from '@angular/core';
import type { OrderPreview } from '../../../../../common/placing.ts';
import type { PaymentSettings } from '../../../../../common/records.ts';
import { AddressBookService } from '../../../addresses/address-book.service';
import type { CartLine } from '../../../cart/cart-line';
import { Session } from '../../../core/session';
import type { Order, OrderLine } from '../../../orders/order';
import { Store } from '../../../settings/store.service';

/** All of an order that says what it costs. */
export type PricedOrder = Pick<
  Order,
  | 'couponDiscount'
  | 'defaultGst'
  | 'delivery'
  | 'deliveryGstObj'
  | 'discountOnMrp'
  | 'extraChargeOnOrder'
  | 'membershipDiscount'
  | 'products'
  | 'storePickupObj'
  | 'totalAddonsPrice'
  | 'totalAmountToPaid'
  | 'totalMrp'
>;

/** What every part of the checkout goes by: who orders what, where it goes, and what the store asks for it. */
export class CheckoutContext {
  /** As they were handed over, with what the customer says of them. */
  readonly products = signal<CartLine[]>([]);
  readonly address = inject(AddressBookService).address;
  /** Empty for a guest. */
  readonly userId = inject(Session).uid;
  readonly store = inject(Store).settings;
  readonly paymentInfo = signal<PaymentSettings | undefined>(undefined);
  /** The store's last answer. */
  readonly offer = signal<OrderPreview<PricedOrder> | undefined>(undefined);

  /** There is nothing to deliver. */
  readonly isOnlyMembership = computed(() =>
    this.products().every(({ orderType }) => orderType === 'membership'),
  );
  /** As the store sells them, and what it gives away. */
  readonly lines = computed<OrderLine[]>(() => {
    const [chosen, sold = []] = [this.products(), this.offer()?.order.products];
    const isWhole = sold.filter(({ orderType }) => orderType !== 'free').length === chosen.length;
    const withComment = sold.map((line, at) => ({
      ...line,
      commentMsg: chosen[at]?.commentMsg ?? '',
    }));
    // Without those that can't be had, nobody could tell which is which.
    return isWhole ? withComment : chosen;
  });
}
