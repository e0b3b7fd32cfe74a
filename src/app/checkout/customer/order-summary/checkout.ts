import { computed, inject, signal } from '@angular/core';
import type { CheckoutPrices } from '../../../../../common/money.ts';
import { AddressBookService } from '../../../addresses/address-book.service';
import { Session } from '../../../core/session';
import type { OrderLine } from '../../../orders/order';
import type { PaymentInfoSettings } from '../../../settings/payment-settings';
import { Shop } from '../../../settings/shop.service';

export type CheckoutPriceDetails = CheckoutPrices<OrderLine>;

/** What every part of the checkout goes by: who orders what, where it goes, and what the store has said of it. */
export class Checkout {
  /** As they were handed over, without what the store gives away. */
  readonly products = signal<OrderLine[]>([]);
  readonly address = inject(AddressBookService).address;
  /** Empty for a guest. */
  readonly userId = inject(Session).uid;
  readonly store = inject(Shop).settings;
  readonly paymentInfo = signal<PaymentInfoSettings | undefined>(undefined);
  /** The store's last answer; nothing from each request until it is answered. */
  readonly prices = signal<CheckoutPriceDetails | undefined>(undefined);

  /** There is nothing to deliver. */
  readonly isOnlyMembership = computed(() =>
    this.products().every(({ orderType }) => orderType === 'membership'),
  );
  readonly isGstApplicable = computed(() => this.paymentInfo()?.isGstApplicable === true);
}
