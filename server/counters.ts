// Counters that number orders, invoices, bookings and parcels without gaps.
import type { Transaction } from './db.ts';

export const counterPath = (counter: string) => `counters/${counter}`;

/** Reads the next number of a counter; `take` uses it up. Call this before the transaction's first write. */
export async function prepareNextNumber(
  documents: Transaction,
  counter: string,
  firstNumber = 1,
): Promise<{ number: number; take(): void }> {
  const path = counterPath(counter);
  const lastNumber = (await documents.get<{ last: number }>(path))?.data.last ?? firstNumber - 1;
  return { number: lastNumber + 1, take: () => documents.set(path, { last: lastNumber + 1 }) };
}
