interface Ordered<Line> {
  products: Line[];
  unavailable?: Record<number, number>;
}

/** Each line of an order without the units that the store doesn't have: of some, none is left. */
export const withoutMissingUnits = <Line extends { quantity: number }>({
  products,
  unavailable = {},
}: Ordered<Line>): Line[] =>
  products.map((line, at) => ({ ...line, quantity: line.quantity - (unavailable[at] ?? 0) }));

/** What is left of it. */
export const suppliedLines = <Line extends { quantity: number }>(order: Ordered<Line>): Line[] =>
  withoutMissingUnits(order).filter(({ quantity }) => quantity > 0);

/** Goods that come day by day, and memberships. */
export const isSubscriptionOrMembership = ({ orderType = '' }: { orderType?: string }): boolean =>
  ['subscription', 'membership'].includes(orderType);

/** Of a plan nothing is packed with the order that it was bought with: each of its deliveries is an order of its own. */
export const isPackedWithOrder = (
  order: { orderType?: string },
  line: { orderType?: string },
): boolean => order.orderType === 'subscription' || !isSubscriptionOrMembership(line);

/** The customer fetches the goods at the store. */
export const isStorePickup = ({
  storePickupObj,
}: {
  storePickupObj?: { charges?: number };
}): boolean => storePickupObj?.charges !== undefined;

interface Sent<Line = { orderType?: string }> {
  orderType?: string;
  products: Line[];
  payment?: { mode?: string | null };
}

/** Whether there is anything to pack. */
export const hasGoodsToPack = (order: Sent): boolean =>
  order.products.some((line) => isPackedWithOrder(order, line));

/** Whether somebody goes to the customer: with goods, or for the cash with which subscriptions begin. */
export const needsDelivery = (order: Sent): boolean =>
  hasGoodsToPack(order) || order.payment?.mode === 'cash';

/** What an agent goes for. */
export function linesToDeliver<Line extends { orderType?: string }>(order: Sent<Line>): Line[] {
  const packed = order.products.filter((line) => isPackedWithOrder(order, line));
  return packed.length > 0 || !needsDelivery(order) ? packed : order.products;
}
