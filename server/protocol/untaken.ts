// What clients have asked for and don't take waits in the store's memory. One of them could fill it, and close the shop.

/** Of all together, in letters. */
const MOST_UNTAKEN = 100_000_000;

/** Once that is reached: what waits for the person who takes least. The little that is just on its way stays. */
export function connectionsToClose<T>(
  all: Iterable<T>,
  untaken: (one: T) => number,
  personOf: (one: T) => string,
): T[] {
  const total = (some: T[]) => some.reduce((sum, one) => sum + untaken(one), 0);
  const waiting = [...all].filter(untaken);
  if (total(waiting) < MOST_UNTAKEN) return [];
  const people = Object.values(Object.groupBy(waiting, personOf)) as T[][];
  const slowest = people.sort((a, b) => total(b) - total(a))[0]!;
  const little = total(slowest) / slowest.length / 2;
  return slowest.filter((one) => untaken(one) > little);
}
