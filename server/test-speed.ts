import { expect } from 'vitest';

/**
 * Checks that the work keeps the processor busy for fewer than so many milliseconds, and returns its result. Other programs on
 * the same computer don't change that time.
 */
export async function runWithin<T>(limit: number, work: () => T): Promise<Awaited<T>> {
  const before = process.threadCpuUsage();
  const result = await work();
  const { user, system } = process.threadCpuUsage(before);
  expect((user + system) / 1000).toBeLessThan(limit);
  return result;
}
