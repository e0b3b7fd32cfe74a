import { computed, effect, inject, signal } from '@angular/core';
import {
  type MemberBenefits,
  goodsValue,
  memberDiscount,
  rounded,
} from '../../../../../common/money.ts';
import type { Membership } from '../../../../../common/records.ts';
import { isSoldOut, stocksOf } from '../../../../../common/stock.ts';
import type { Product } from '../../../catalogue/product';
import { ProductListsService } from '../../../catalogue/product-lists.service';
import { Busy } from '../../../core/busy';
import type { Moment } from '../../../core/dates';
import { Dialogs } from '../../../core/dialogs';
import { LabelService } from '../../../core/label.service';
import { SharedService } from '../../../core/shared.service';
import type { AppliedCoupon } from '../../../coupons/coupon-code';
import { CouponCodesService } from '../../../coupons/coupon-codes.service';
import type { OrderLine } from '../../../orders/order';
import type { FreeProductTier } from '../../../settings/store-settings';
import type { Checkout } from './checkout';

/** What the store's programme takes off goods of this worth, for a member or for who buys a plan with them. */
export function memberGain(
  lines: OrderLine[],
  goods: number,
  membership?: Membership<Moment>,
): { discount: number; isDeliveryFree: boolean } {
  const plan = lines.findLast(({ orderType }) => orderType === 'membership');
  const isMember = membership?.isMember === true;
  const benefits: MemberBenefits | undefined = isMember
    ? membership.planConfig
    : plan?.membershipSettings;
  if (!benefits) return { discount: 0, isDeliveryFree: false };
  if (!isMember && lines.length === 1) return { discount: 0, isDeliveryFree: true };
  return {
    discount: memberDiscount(benefits, goods, isMember ? 0 : plan?.price),
    isDeliveryFree: benefits.isDeliveryFree === true && goods >= (benefits.deliveryFreeAmount ?? 0),
  };
}

/** What the store gives away with an order of this worth. */
export function freeLine(tiers: FreeProductTier[], value: number): OrderLine | undefined {
  const tier = tiers.find(({ orderAmount }) => orderAmount <= value);
  const gstObj = { value: 0, total: 0, cgst: 0, sgst: 0, igst: 0 };
  return tier && ({ ...tier.freeProduct, gstObj, orderType: 'free' } as OrderLine);
}

const canBeHad = (product: Product): boolean =>
  product.status !== false &&
  !product.inactiveByVendor &&
  !stocksOf(product).every((stock) => isSoldOut(product, stock));

/** What comes off the order: a coupon, a member's discount, and a free product. */
export class Discounts {
  private readonly busy = inject(Busy);
  private readonly coupons = inject(CouponCodesService);
  private readonly shared = inject(SharedService);
  private readonly labels = inject(LabelService);
  private readonly products = inject(ProductListsService);
  private readonly dialogs = inject(Dialogs);

  readonly couponCode = signal('');
  /** The one in force. */
  readonly coupon = signal<AppliedCoupon | undefined>(undefined);
  readonly couponDiscount = computed(() => this.coupon()?.couponDiscount ?? 0);
  readonly isCodAvailableForCoupon = computed(() => this.coupon()?.codAvailable ?? true);

  readonly membership = signal<Membership<Moment> | undefined>(undefined);
  /** The goods at their selling prices. */
  private readonly goods = computed(() => {
    const { totalMrp = 0, discountOnMrp = 0 } = this.checkout.prices() ?? {};
    return totalMrp - discountOnMrp;
  });
  readonly memberGain = computed(() =>
    memberGain(this.checkout.products(), this.goods() - this.couponDiscount(), this.membership()),
  );

  /** What the store gives away, as far as it has it. */
  private readonly freeProductsLimit = signal<FreeProductTier[]>([]);
  /** What counts for a free product: all but the way to the customer. */
  private readonly orderValue = computed(() => {
    const prices = this.checkout.prices();
    if (!prices) return 0;
    const { totalPayable, delivery } = prices;
    const discount = this.couponDiscount() + this.memberGain().discount;
    return rounded(totalPayable - delivery.deliveryCost - discount);
  });
  private readonly freeLine = computed(() => freeLine(this.freeProductsLimit(), this.orderValue()));
  /** Nothing when the store has no free products. */
  readonly moreAmountForFreeProducts = computed(() => {
    const amounts = this.freeProductsLimit().map(({ orderAmount }) => orderAmount);
    return amounts.length > 0 ? Math.max(0, Math.min(...amounts) - this.orderValue()) : undefined;
  });

  /** The ordered lines with their share of each discount, and the free one. */
  readonly lines = computed<OrderLine[]>(() => {
    const goods = this.goods();
    const share = goods > 0 ? Math.min(1, this.memberGain().discount / goods) : 0;
    const lines = this.checkout.products().map((line, position) => ({
      ...line,
      couponDiscount: this.coupon()?.products[position]?.couponDiscount ?? 0,
      membershipDiscount: rounded(share * goodsValue([line], this.checkout.isGstApplicable())),
    }));
    const free = this.freeLine();
    return free ? [...lines, free] : lines;
  });

  constructor(private readonly checkout: Checkout) {
    effect(() => void this.readFreeProducts(this.checkout.store().freeProducts ?? []));
  }

  private async readFreeProducts(tiers: FreeProductTier[]): Promise<void> {
    const isThere = await Promise.all(
      tiers.map(async ({ freeProduct: { productId, parentProductId } }) => {
        const product = await this.products.getProductWithId(parentProductId || productId);
        return product && canBeHad(product);
      }),
    ).catch(() => []);
    this.freeProductsLimit.set(tiers.filter((_, position) => isThere[position]));
  }

  async applyCouponCode(): Promise<void> {
    const paymentDetails = this.checkout.prices();
    if (!this.checkout.userId()) return this.shared.openLoginModal();
    if (!paymentDetails) return;
    const message = this.labels.text('ORDER_SUMMARY.verifying_coupon_code');
    const request = {
      code: this.couponCode(),
      paymentDetails,
      isGstApplicable: this.checkout.isGstApplicable(),
    };
    const apply = async () => this.coupon.set(await this.coupons.verifyCouponCode(request));
    if (!(await this.busy.while(apply, message))) this.coupon.set(undefined);
  }

  /** The order comes in another way. The code stays, to be applied again. */
  dropCoupon(): void {
    if (!this.coupon()) return;
    this.coupon.set(undefined);
    void this.shared.presentToast(this.labels.text('ORDER_SUMMARY.coupon_dropped'), 4000);
  }

  removeCouponCode(): void {
    this.coupon.set(undefined);
    this.couponCode.set('');
  }

  async openCouponsModal(): Promise<void> {
    if (!this.checkout.userId()) return this.shared.openLoginModal();
    const file = import('../../../coupons/customer/apply-coupons/apply-coupons.page');
    const chosen = await this.dialogs.open<{ couponName: string }>(file);
    if (!chosen) return;
    this.couponCode.set(chosen.couponName);
    await this.applyCouponCode();
  }
}
