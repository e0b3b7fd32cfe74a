import type { Firestore } from 'firebase/firestore';
import { runTransaction } from './write-now';

const tryOnce = vi.hoisted(() => vi.fn());
vi.mock('firebase/firestore', () => ({ runTransaction: tryOnce }));

it.each([
  ['what another phone was changing', 'aborted', 'done', 2],
  ['nothing that is forbidden', 'permission-denied', 'permission-denied', 1],
  ['nothing once the account is gone', 'auth/user-token-expired', 'auth/user-token-expired', 1],
  [
    'nothing when the sign-in has run out without a network',
    'auth/network-request-failed',
    'auth/network-request-failed',
    1,
  ],
])('tries again: %s', async (_, code, outcome, tries) => {
  vi.useFakeTimers();
  tryOnce.mockReset().mockRejectedValueOnce({ code }).mockResolvedValue('done');
  const answer = runTransaction({} as Firestore, async () => 'done').catch(({ code }) => code);
  await vi.runAllTimersAsync();
  expect(await answer).toBe(outcome);
  expect(tryOnce).toHaveBeenCalledTimes(tries);
  // The client's own repetitions are what stops it for good.
  expect(tryOnce.mock.lastCall?.at(2)).toEqual({ maxAttempts: 1 });
  vi.useRealTimers();
});
