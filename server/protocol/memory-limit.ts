// Limits what clients make the server keep in memory: responses that they don't read, request bodies that they don't finish,
// queries, and messages that arrive too early. Otherwise one client could fill the memory, and stop the store for everybody.

export interface Kept {
  /** Returns whom it is kept for: an account, or the address of a guest. */
  person(): string;
  /** Returns how much memory it takes, in bytes or characters. */
  size(): number;
  /** Frees the memory. The client can ask again. */
  close(): void;
}

/** Limit for everything together, in bytes or characters. The process takes up to five times as much. */
const MOST_KEPT = 100_000_000;

/** Everything that counts towards the limit, by the request, response or channel that it belongs to. */
export const kept = new Map<object, Kept>();

/** Closes what takes up too much memory. Called every 50 ms. */
export function freeMemory(): void {
  for (const one of toClose(kept.values())) one.close();
}

/** Returns what is kept for the person who takes up most, if the limit is reached. Small things stay: they may be on their way. */
export function toClose<T extends Pick<Kept, 'person' | 'size'>>(all: Iterable<T>): T[] {
  const total = (list: T[]) => list.reduce((sum, one) => sum + one.size(), 0);
  const some = [...all].filter((one) => one.size() > 0);
  if (total(some) < MOST_KEPT) return [];
  const people = [...Map.groupBy(some, (one) => one.person()).values()];
  const largest = people.sort((a, b) => total(b) - total(a))[0]!;
  const little = total(largest) / largest.length / 2;
  return largest.filter((one) => one.size() > little);
}
