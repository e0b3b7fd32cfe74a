// Whether the store takes an order at this moment. A checkout may have stood open while something else was decided.
import { goodsValue, isAgreedPrice } from '../../common/money.ts';
import type { OrderProblem } from '../../common/placing.ts';
import { quantityProblem } from '../../common/stock.ts';
import { isPlan } from '../../common/supplied.ts';
import type { Host } from '../host.ts';
import {
  type Line,
  type Order,
  type PaymentSettings,
  read,
  type StoreSettings,
} from '../records.ts';
import { type AgreedOrder, lineNames } from './agreed-order.ts';
import { canBePaid } from './pay-rules.ts';
import { regionProblem } from './region.ts';
import type { Reservation } from './reservation.ts';

/** What is against a customer's order, which would take these goods. `read` is the total that the customer has read. */
export async function refusalOf(
  host: Host,
  order: Order,
  offer: AgreedOrder,
  { goods, read: seen }: { goods: Reservation; read: number },
): Promise<OrderProblem | undefined> {
  const [{ shopInactive, inactiveMsg }, payment] = await Promise.all([
    read<StoreSettings>(host.db, 'settings/store'),
    read<PaymentSettings>(host.db, 'payment/info'),
  ]);
  if (shopInactive) return { reason: 'closed', text: inactiveMsg };
  if ((payment.autoConfirmOrder === true) !== order.autoConfirmOrder) return { reason: 'flow' };
  if (offer.problem) return offer.problem;
  const regional = await regionProblem(host, order);
  if (regional) return regional;
  const beyondLimits = linesBeyondLimits(order.products);
  if (beyondLimits.length > 0) return { reason: 'goods', text: lineNames(beyondLimits) };
  if (!isAgreedPrice(order.totalAmountToPaid, seen)) return { reason: 'price' };

  const limit = limitProblem(offer, payment);
  if (limit) return limit;
  if (!(await canBePaid(host, order))) return { reason: 'payment' };
  return goods.missing.length > 0 ? { reason: 'goods', text: lineNames(goods.missing) } : undefined;
}

/** More or fewer than one order may have of it, over all lines that name the same. */
export function linesBeyondLimits(lines: Line[]): Line[] {
  // A plan counts what all its deliveries bring.
  const goods = lines.filter((line) => !isPlan(line) && line.orderType !== 'free');
  return goods.filter(({ productId, pack, minQty, maxQty }) => {
    const same = goods.filter(
      (other) => other.productId === productId && other.pack?.weight === pack?.weight,
    );
    const units = same.reduce((sum, { quantity }) => sum + quantity, 0);
    // What is left is looked at with the shelves.
    return quantityProblem({ minQty, maxQty }, undefined, units) !== undefined;
  });
}

/** The store may ask for so much, or take so much at most. */
export function limitProblem(
  { agreed: { isPickup, isTaxed }, delivery, order }: AgreedOrder,
  { minOrderAmount = 0, maxOrderAmount = 0 }: Partial<PaymentSettings>,
): OrderProblem | undefined {
  const { products, totalAddonsPrice: addOns } = order;
  const least = Math.max(Math.trunc(minOrderAmount), isPickup ? 0 : (delivery.minAmount ?? 0));
  const most = Math.trunc(maxOrderAmount);
  // The cart, which tells of the most, shows prices without tax.
  if (most > 0 && goodsValue(products, false) + addOns > most) {
    return { reason: 'most', amount: most };
  }
  const isOnlyPlan = products.every(({ orderType }) => orderType === 'membership');
  const isTooLittle = !isOnlyPlan && goodsValue(products, isTaxed) + addOns < least;
  return isTooLittle ? { reason: 'least', amount: least } : undefined;
}
