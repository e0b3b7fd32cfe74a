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
