interface OrderLines<Line> {
  products: Line[];
  unavailable?: Record<number, number>;
}

/** Returns an order's lines without the unavailable units. The quantity of a line may be 0. */
export const withoutUnavailableUnits = <Line extends { quantity: number }>({
  products,
  unavailable = {},
}: OrderLines<Line>): Line[] =>
  products.map((line, index) => ({ ...line, quantity: line.quantity - (unavailable[index] ?? 0) }));

/** Returns the lines that the store can supply, with the quantities that are left. */
export const availableLines = <Line extends { quantity: number }>(
  order: OrderLines<Line>,
): Line[] => withoutUnavailableUnits(order).filter(({ quantity }) => quantity > 0);

/** Whether a line is a subscription or a membership. */
export const isSubscriptionOrMembership = ({ orderType = '' }: { orderType?: string }): boolean =>
  ['subscription', 'membership'].includes(orderType);

/** Whether a line is a free gift. It must never prevent an order, because the customer hasn't chosen it. */
export const isGift = ({ orderType }: { orderType?: string }): boolean => orderType === 'free';

/** Whether the server has created this order for a single delivery of a subscription. */
export const isSubscriptionDelivery = (order: { orderType?: string }): boolean =>
  order.orderType === 'subscription';

/** Whether a line is packed with this order. Subscriptions aren't: each of their deliveries is an order of its own. */
export const isPackedWithOrder = (
  order: { orderType?: string },
  line: { orderType?: string },
): boolean => isSubscriptionDelivery(order) || !isSubscriptionOrMembership(line);

/** Whether the customer collects the order at the store. */
export const isStorePickup = ({
  storePickupObj,
}: {
  storePickupObj?: { charges?: number };
}): boolean => storePickupObj?.charges !== undefined;

interface OrderToDeliver<Line = { orderType?: string; quantity: number }> extends OrderLines<Line> {
  orderType?: string;
  payment?: { mode?: string | null };
}

/** Whether the order has any products to pack. */
export const hasGoodsToPack = (order: OrderToDeliver): boolean =>
  availableLines(order).some((line) => isPackedWithOrder(order, line));

/** Whether somebody has to go to the customer: to deliver products, or to collect the cash for a subscription. */
export const needsDelivery = (order: OrderToDeliver): boolean =>
  hasGoodsToPack(order) || order.payment?.mode === 'cash';

/** Returns the lines that the agent goes to the customer for, with the quantities that were ordered. */
export function linesToDeliver<Line extends { orderType?: string; quantity: number }>(
  order: OrderToDeliver<Line>,
): Line[] {
  const linesLeft = withoutUnavailableUnits(order);
  const lines = order.products.filter((_, index) => linesLeft[index]!.quantity > 0);
  const packedLines = lines.filter((line) => isPackedWithOrder(order, line));
  return packedLines.length > 0 || !needsDelivery(order) ? packedLines : lines;
}
