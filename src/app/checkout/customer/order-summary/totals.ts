import { computed, effect, inject, signal, untracked } from '@angular/core';
import { rounded, taxInside } from '../../../../../common/money.ts';
import type { SavedAddress } from '../../../addresses/user-address';
import { DeliverySettingsService } from '../../../delivery/delivery-settings.service';
import { itemsTax, listPrice } from '../../../orders/order';
import { AdminSettingsService } from '../../../settings/admin-settings.service';
import type { Checkout, CheckoutPriceDetails } from './checkout';
import type { DeliveryChoices } from './delivery';
import type { Discounts } from './discounts';

/** What the customer's choices change about the store's prices. */
export interface PriceChoices {
  /** The customer fetches the goods, for this charge. */
  storePickupCharges?: number;
  couponDiscount: number;
  membershipDiscount: number;
  /** The store's programme pays for the delivery. */
  isDeliveryFree?: boolean;
}

/** What the customer pays to have it brought. */
const deliveryCharge = (
  { delivery }: CheckoutPriceDetails,
  { isDeliveryFree }: Pick<PriceChoices, 'isDeliveryFree'>,
): number => (isDeliveryFree ? 0 : delivery.deliveryCost);

/** The amounts that the order carries; worked out from the server's answer each time, so that none is taken off twice. */
export function orderAmounts(prices: CheckoutPriceDetails, choices: PriceChoices) {
  const { delivery, deliveryGstObj: tax, totalMrp, discountOnMrp } = prices;
  const { storePickupCharges: pickup, couponDiscount, membershipDiscount } = choices;
  const charge = pickup ?? deliveryCharge(prices, choices);
  const chargeTax = taxInside(charge, tax.value);
  const total = prices.totalPayable - delivery.deliveryCost + charge;
  return {
    totalMrp,
    discountOnMrp,
    couponDiscount,
    membershipDiscount,
    delivery: pickup === undefined ? charge : 0,
    deliveryGstObj: { ...tax, total: chargeTax },
    defaultGst: prices.totalGst - tax.total + chargeTax,
    totalAmountToPaid: Math.max(0, rounded(total - couponDiscount - membershipDiscount)),
  };
}

/** What the order costs: asks the store, and follows the customer's choices. */
export class Totals {
  private readonly settings = inject(AdminSettingsService);
  private readonly deliverySettings = inject(DeliverySettingsService);

  readonly showPriceInfoLoader = computed(() => !this.checkout.prices());
  /** The store didn't answer; the customer may ask again. */
  readonly hasFailed = signal(false);

  readonly choices = computed<PriceChoices>(() => {
    const { delivery, discounts } = this;
    const { discount, isDeliveryFree } = discounts.memberGain();
    return {
      ...(delivery.isPickup() && { storePickupCharges: delivery.storePickupCharges() }),
      couponDiscount: discounts.couponDiscount(),
      membershipDiscount: discount,
      isDeliveryFree,
    };
  });

  readonly amounts = computed(() => {
    const prices = this.checkout.prices();
    return prices && orderAmounts(prices, this.choices());
  });
  readonly deliveryCharge = computed(() => {
    const prices = this.checkout.prices();
    return prices ? deliveryCharge(prices, this.choices()) : 0;
  });
  readonly totalAddonsPrice = computed(() =>
    this.checkout.products().reduce((sum, { addOns }) => sum + (addOns?.totalPrice ?? 0), 0),
  );
  readonly extraChargeOnOrder = computed(() => ({
    name: this.checkout.prices()?.extraChargeName ?? '',
    charge: this.checkout.prices()?.extraCharge ?? 0,
  }));
  /** The order value from which delivery costs nothing; 0 when there is none. */
  readonly freeDeliveryAmt = computed(
    () => this.checkout.prices()?.delivery.freeDeliveryAmount ?? 0,
  );
  readonly saved = computed(() => {
    const amounts = this.amounts();
    if (!amounts) return 0;
    return amounts.discountOnMrp + amounts.couponDiscount + amounts.membershipDiscount;
  });

  readonly itemsTax = itemsTax;
  readonly listPrice = listPrice;

  /** What the customer looks at was asked for this address. */
  private asked?: { address?: SavedAddress };

  constructor(
    private readonly checkout: Checkout,
    private readonly delivery: DeliveryChoices,
    private readonly discounts: Discounts,
  ) {
    effect(() => {
      const address = checkout.address();
      // It was corrected or deleted on another phone.
      if (this.asked && this.asked.address !== address) untracked(() => void this.getPrices());
    });
  }

  /** The customer is elsewhere; who comes back asks anew. */
  leave(): void {
    this.asked = undefined;
  }

  /** Asks for the prices, with the settings that decide on taxes and on how the store takes orders. */
  async getPrices(): Promise<void> {
    const { checkout, delivery, discounts } = this;
    const { address, products, paymentInfo, isGstApplicable } = checkout;
    this.asked = { address: address() };
    this.hasFailed.set(false);
    this.checkout.prices.set(undefined);
    try {
      const [info] = await Promise.all([this.settings.getPaymentInfoData(), delivery.load()]);
      if (info) paymentInfo.set(info);
      if (paymentInfo()) {
        const request = [address(), products(), isGstApplicable(), delivery.option()] as const;
        this.show(await this.deliverySettings.getOrderPaymentDetails(...request));
      }
    } catch {
      // Unless a later request has been answered meanwhile, the customer may ask again.
    }
    this.hasFailed.set(this.showPriceInfoLoader());
    // Other goods may have been handed over since the store accepted it.
    if (discounts.coupon()) await discounts.applyCouponCode();
  }

  private show(prices: CheckoutPriceDetails): void {
    this.checkout.prices.set(prices);
    // The store gives the lines back as it got them, each with its tax. Meanwhile the customer may have written something
    // about them.
    this.checkout.products.update((lines) =>
      lines.map((line, position) => ({ ...line, gstObj: prices.products[position]?.gstObj })),
    );
  }
}
