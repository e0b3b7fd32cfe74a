import { goodsValue, rounded } from '../../../common/money.ts';
import type { StoredOrder } from './order';

type Goods = Pick<StoredOrder, 'products' | 'defaultGst' | 'additionalDiscount'>;

/** What the customer pays for these units of a line: a gift costs nothing, and discounts count for every unit alike. */
export function getUnavailableProductPrice(
  { products, defaultGst, additionalDiscount = 0 }: Goods,
  position: number,
  units: number,
): number {
  const line = products[position];
  const { pack, addOns, couponDiscount = 0, membershipDiscount = 0 } = line;
  const price = pack?.variantType === 'pieces' ? pack.price : line.price;
  const full = goodsValue([{ ...line, price, quantity: units }], defaultGst > 0);
  const extras = (addOns?.totalPrice ?? 0) - couponDiscount - membershipDiscount;
  // The staff's own discount counts for all lines alike.
  const goods = goodsValue(products, defaultGst > 0);
  const paid = goods > 0 ? 1 - Math.min(1, additionalDiscount / goods) : 1;
  return rounded((full + (extras / line.quantity) * units) * paid);
}
