interface Ordered<Line> {
  products: Line[];
  unavailable?: Record<number, number>;
}

/** The lines of an order without the units that the store doesn't have. */
export const supplied = <Line extends { quantity: number }>({
  products,
  unavailable = {},
}: Ordered<Line>): Line[] =>
  products
    .map((line, at) => ({ ...line, quantity: line.quantity - (unavailable[at] ?? 0) }))
    .filter(({ quantity }) => quantity > 0);

/** Goods that come day by day, and memberships. */
export const isPlan = ({ orderType = '' }: { orderType?: string }): boolean =>
  ['subscription', 'membership'].includes(orderType);

/** Of a plan nothing is packed with the order that it was bought with: each of its deliveries is an order of its own. */
export const isPacked = (order: { orderType?: string }, line: { orderType?: string }): boolean =>
  order.orderType === 'subscription' || !isPlan(line);

/** Whether there is anything to pack and to bring. */
export const hasGoods = (order: { orderType?: string; products: { orderType?: string }[] }) =>
  order.products.some((line) => isPacked(order, line));
