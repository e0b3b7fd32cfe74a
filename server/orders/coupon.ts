// Coupons: who may use one, for what, and how often.
import { type CouponAmount, goodsValue } from '../../common/money.ts';
import { isoDay } from '../days.ts';
import type { Doc } from '../db.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { isCalledOff } from './ledger.ts';

export interface Coupon extends CouponAmount {
  name: string;
  /** How often it can be used, in all and by one customer. */
  qty: number;
  perUser: number;
  usage?: number;
  minOrderAmount?: number;
  validUpto: string | Date;
  codAvailable?: boolean;
  specificUsers?: { isAllowed?: boolean; users?: { id: string }[] };
  /** With "selected" the coupon covers these products alone, otherwise all but these. */
  applicableStatus?: string;
  notApplicableProducts?: { id: string }[];
}

/** An option counts as its product. */
export const isCovered = (coupon: Coupon, line: Line): boolean =>
  (coupon.applicableStatus === 'selected') ===
  (coupon.notApplicableProducts ?? []).some(
    ({ id }) => id === (line.parentProductId || line.productId),
  );

/** The reason, for the customer, why the coupon can't be used; nothing when it can. */
export async function couponProblem(
  host: Host,
  coupon: Doc<Coupon> | undefined,
  use: {
    uid: string;
    lines: Line[];
    taxed: boolean;
    /** The order that holds the coupon already. */
    order?: { id: string; isCounted: boolean };
  },
): Promise<string | undefined> {
  if (!coupon) return 'This coupon code does not exist.';
  const { data } = coupon;
  if (isoDay(host.now(), host.zone) > isoDay(new Date(data.validUpto), host.zone)) {
    return 'This coupon has expired.';
  }
  if ((data.usage ?? 0) - (use.order?.isCounted ? 1 : 0) >= data.qty) {
    return 'This coupon has been used up.';
  }
  const { isAllowed, users = [] } = data.specificUsers ?? {};
  if (isAllowed === true && !users.some(({ id }) => id === use.uid)) {
    return 'This coupon is not valid for you.';
  }
  const earlier = await host.db.query<Order>('orders', {
    where: [
      ['userId', '==', use.uid],
      ['couponId', '==', coupon.id],
    ],
  });
  const used = earlier.filter(({ id, data }) => id !== use.order?.id && !isCalledOff(data));
  if (used.length >= data.perUser) return 'You have already used this coupon.';
  if (goodsValue(use.lines, use.taxed) < (data.minOrderAmount ?? 0)) {
    return `This coupon needs an order of at least ${data.minOrderAmount}.`;
  }
  if (!use.lines.some((line) => line.orderType !== 'free' && isCovered(data, line))) {
    return 'This coupon does not apply to these products.';
  }
  return undefined;
}
