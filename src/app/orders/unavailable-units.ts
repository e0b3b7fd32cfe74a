import { goodsValue, rounded } from '../../../common/money.ts';
import { type Order, type OrderLine, type StoredOrder, openStatuses } from './order';

/** By the line's position. */
type Units = Record<number, number>;

/** Whether the staff can still take off what the store can't supply. */
export const canTakeOff = ({ autoConfirmOrder, orderType, status }: Order): boolean =>
  autoConfirmOrder !== undefined && openStatuses.includes(status) && orderType !== 'subscription';

/** What a paid subscription or membership doesn't bring is settled when it is ended. */
export const isRunning = ({ payment }: Order, { orderType = '' }: OrderLine): boolean =>
  ['subscription', 'membership'].includes(orderType) && payment.completed === true;

/** What the customer saves when these units are missing, beside those that were before. */
export const newlyUnavailable = (order: StoredOrder, unavailable: Units): number =>
  rounded(
    order.products.reduce((sum, _line, position) => {
      const units = (unavailable[position] ?? 0) - (order.unavailable?.[position] ?? 0);
      return sum + getUnavailableProductPrice(order, position, units);
    }, 0),
  );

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
