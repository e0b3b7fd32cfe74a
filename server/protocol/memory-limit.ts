// Limits what clients make the server keep in memory: responses that they don't read, request bodies that they don't finish,
// queries, and messages that arrive too early. Otherwise one client could fill the memory, and stop the store for everybody.

export interface MemoryUse {
  /** Returns the person for whom the memory is used: a user's id, or a guest's address. */
  person(): string;
  /** Returns the size of the used memory, in bytes or characters. */
  size(): number;
  /** Frees the memory by ending the request or the channel. The client can send its request again. */
  close(): void;
}

/**
 * The maximum amount of memory that all clients together may use, in bytes or characters. The process itself takes up to five
 * times as much.
 */
const MAX_MEMORY = 100_000_000;

/** Everything that counts towards the limit, by the request, response or channel that it belongs to. */
export const memoryUses = new Map<object, MemoryUse>();

/** Ends requests and channels if they use too much memory. Called every 50 ms. */
export function endRequestsToFreeMemory(): void {
  for (const memoryUse of findLargestUses(memoryUses.values())) memoryUse.close();
}

/**
 * If the limit is reached, returns the largest entries of the person who uses most memory. Small entries stay, because they may
 * be about to finish.
 */
export function findLargestUses<T extends Pick<MemoryUse, 'person' | 'size'>>(
  uses: Iterable<T>,
): T[] {
  const sumSizes = (list: T[]) => list.reduce((sum, one) => sum + one.size(), 0);
  const nonEmptyUses = [...uses].filter((one) => one.size() > 0);
  if (sumSizes(nonEmptyUses) < MAX_MEMORY) return [];
  const usesByPerson = [...Map.groupBy(nonEmptyUses, (one) => one.person()).values()];
  const heaviestUses = usesByPerson.sort((a, b) => sumSizes(b) - sumSizes(a))[0]!;
  const minSize = sumSizes(heaviestUses) / heaviestUses.length / 2;
  return heaviestUses.filter((one) => one.size() > minSize);
}
