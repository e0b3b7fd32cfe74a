import { computed, effect, inject, signal, untracked } from '@angular/core';
import type { NewOrder } from '../../../orders/order';
import { DeliverySettingsService } from '../../../delivery/delivery-settings.service';
import { OrderService } from '../../../orders/order.service';
import { itemsTax, listPrice } from '../../../orders/order';
import { AdminSettingsService } from '../../../settings/admin-settings.service';
import type { CheckoutContext, PricedOrder } from './checkout';
import type { DeliveryChoices } from './delivery';
import type { Discounts } from './discounts';

/** What differs between two offers, by its label or the name of the goods. */
export function priceDifferences(
  before: PricedOrder,
  after: PricedOrder,
): { name?: string; label?: string; from: number; to: number }[] {
  const goods = after.products.flatMap(({ name, pack, price, productId }) => {
    const same = before.products.find(
      (line) => line.productId === productId && line.pack?.weight === pack?.weight,
    );
    return same ? [{ name, from: same.price, to: price }] : [];
  });
  const amounts = (order: PricedOrder) => ({
    coupon_discount: order.couponDiscount,
    membership_discount: order.membershipDiscount,
    extra_charge: order.extraChargeOnOrder?.charge ?? 0,
    store_pickup_charges: order.storePickupObj?.charges ?? 0,
    delivery_charges: order.delivery,
    total_amount: order.totalAmountToPaid,
  });
  const now = Object.entries(amounts(after));
  const all = Object.entries(amounts(before)).map(([key, from], at) => ({
    label: `ORDER_SUMMARY.${key}`,
    from,
    to: now[at][1],
  }));
  return [...goods, ...all].filter(({ from, to }) => Math.abs(from - to) >= 0.005);
}

/** What the order costs: asks the store, each time that the customer chooses something else. */
export class Totals {
  private readonly settings = inject(AdminSettingsService);
  private readonly deliverySettings = inject(DeliverySettingsService);
  private readonly orders = inject(OrderService);

  readonly showPriceInfoLoader = computed(() => !this.checkout.offer());
  /** For other choices than the offer that is shown. */
  readonly isAsking = signal(false);
  /** The store didn't answer; the customer may ask again. */
  readonly hasFailed = signal(false);

  readonly amounts = computed(() => this.checkout.offer()?.order);
  /** To have it brought. */
  readonly deliveryCharge = computed(() => this.checkout.offer()?.delivery.deliveryCost ?? 0);
  /** The order value from which delivery costs nothing; 0 when there is none. */
  readonly freeDeliveryAmt = computed(
    () => this.checkout.offer()?.delivery.freeDeliveryAmount ?? 0,
  );
  readonly saved = computed(() => {
    const amounts = this.amounts();
    if (!amounts) return 0;
    return amounts.discountOnMrp + amounts.couponDiscount + amounts.membershipDiscount;
  });

  readonly itemsTax = itemsTax;
  readonly listPrice = listPrice;

  private readonly choices = computed<Partial<NewOrder>>(() => {
    const products = this.checkout.products().map((line) => ({ ...line, commentMsg: '' }));
    const { deliveryOption, storePickupObj } = this.delivery.orderFields();
    return {
      msgId: this.orders.orderId(this.checkout.userId(), products),
      products,
      address: this.checkout.address(),
      couponId: this.discounts.coupon()?.couponId,
      deliveryOption,
      storePickupObj,
    };
  });
  /** What the offer was asked for; nothing while the customer is elsewhere. */
  private asked?: string;

  constructor(
    private readonly checkout: CheckoutContext,
    private readonly delivery: DeliveryChoices,
    private readonly discounts: Discounts,
  ) {
    effect(() => {
      const isOther = JSON.stringify(this.choices()) !== this.asked;
      if (this.asked && isOther) untracked(() => void this.ask());
    });
  }

  /** Who comes back asks anew. */
  leave(): void {
    this.asked = undefined;
  }

  /** Asks for the prices, with the settings that decide on how the store takes and brings orders. */
  async getPrices(): Promise<void> {
    this.hasFailed.set(false);
    this.checkout.offer.set(undefined);
    try {
      const [info] = await Promise.all([this.settings.getPaymentInfoData(), this.delivery.load()]);
      if (info) this.checkout.paymentInfo.set(info);
      if (this.checkout.paymentInfo()) return await this.ask();
    } catch {
      // The customer may ask again.
    }
    this.hasFailed.set(true);
  }

  private async ask(): Promise<void> {
    const choices = this.choices();
    const asked = JSON.stringify(choices);
    this.asked = asked;
    this.isAsking.set(true);
    const offer = await this.deliverySettings
      .getOrderPaymentDetails<PricedOrder>(choices)
      .catch(() => undefined);
    // Something else may have been chosen meanwhile.
    if (this.asked !== asked) return;
    this.isAsking.set(false);
    this.hasFailed.set(!offer);
    this.checkout.offer.set(offer);
  }
}
