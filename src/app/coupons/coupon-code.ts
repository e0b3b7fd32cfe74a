import type { Coupon } from '../../../common/records.ts';
import type { CartLine } from '../cart/cart-line';
import type { ProductEntry } from '../catalogue/product';
import { isDayOver } from '../../../common/clock.ts';
import type { Moment } from '../core/language/dates';

/** A coupon as its editor writes it. */
export interface CouponCode extends Coupon {
  description?: string;
  type: 'percentage' | 'flat';
  /** Of a percentage; 0 for "flat". */
  maxDiscount: number;
  minOrderAmount: number;
  usage: number;
  createdAt: Moment;
  notApplicableProducts: ProductEntry[];
}

export type StoredCouponCode = CouponCode & { id: string };

/** As its form saves it. */
export type EditedCoupon = Pick<
  CouponCode,
  'name' | 'qty' | 'perUser' | 'minOrderAmount' | 'type' | 'amount' | 'maxDiscount' | 'validUpto'
>;

/** What the checkout sends with a code. */
export interface CouponRequest {
  code: string;
  products: CartLine[];
}

/** The store's word on a coupon that it accepts. */
export interface AppliedCoupon {
  couponId: string;
  couponName: string;
  codAvailable: boolean;
}

/** Whether a customer finds it in the list; what depends on the cart shows when it is used. */
export function isCouponListed(
  coupon: CouponCode,
  userId: string | undefined,
  now: Date,
  zone?: string,
): boolean {
  if (!coupon.validUpto || isDayOver(coupon.validUpto, now, zone)) return false;
  if (coupon.qty - (coupon.usage ?? 0) < 1) return false;
  const { isAllowed, users = [] } = coupon.specificUsers ?? {};
  return !isAllowed || users.some(({ id }) => id === userId);
}
