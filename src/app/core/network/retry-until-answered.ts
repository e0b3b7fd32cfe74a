/** The store hasn't answered: nobody knows yet whether it has done what it was asked. */
export class UnansweredError extends Error {}

const mostTries = 5;
/** Milliseconds. A line can swallow a request without ever saying so. */
const patience = { once: 15_000, inAll: 30_000 };

/** What may go well a moment later. */
const passing = new Set([
  'aborted',
  'already-exists',
  'cancelled',
  'deadline-exceeded',
  'failed-precondition',
  'internal',
  'resource-exhausted',
  'unauthenticated',
  'unavailable',
  'unknown',
  // The store's functions answer these only when something has broken on the way.
  'functions/aborted',
  'functions/cancelled',
  'functions/deadline-exceeded',
  'functions/internal',
  'functions/resource-exhausted',
  'functions/unavailable',
  'functions/unknown',
]);

export const isTransientError = (error: unknown): boolean =>
  passing.has((error as { code?: string } | undefined)?.code ?? '');

/**
 * Asks the store until it answers, or until nobody would wait any longer. So whatever is asked here has to come to the same
 * when it arrives twice. `isLate` tells a try whether it has been given up.
 */
export async function retryUntilAnswered<T>(
  ask: (isLate: () => boolean) => Promise<T>,
): Promise<T> {
  const begun = Date.now();
  for (let tries = 1; ; tries++) {
    try {
      return await withTimeout(ask);
    } catch (cause) {
      if (!isTransientError(cause)) throw cause;
      if (tries === mostTries || Date.now() - begun > patience.inAll) {
        throw new UnansweredError('The store has not answered.', { cause });
      }
    }
    // By chance a little more or less, so that two phones don't meet again.
    const pause = 1000 * 1.5 ** (tries - 1) * (0.5 + Math.random());
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

/** Fails when there is no answer in time. */
export async function withTimeout<T>(ask: (isLate: () => boolean) => Promise<T>): Promise<T> {
  let isLate = false;
  let clock: ReturnType<typeof setTimeout> | undefined;
  const end = new Promise<never>((_, fail) => {
    clock = setTimeout(() => {
      isLate = true;
      fail(Object.assign(new Error('No answer in time.'), { code: 'deadline-exceeded' }));
    }, patience.once);
  });
  return Promise.race([ask(() => isLate), end]).finally(() => clearTimeout(clock));
}
