import {
  type DocumentReference,
  type Firestore,
  type SetOptions,
  type Transaction,
  type UpdateData,
  type WithFieldValue,
  getDocFromServer,
  runTransaction as tryTransaction,
} from 'firebase/firestore';

const mostTries = 5;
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
]);

/**
 * Every transaction of the app. The database's client would repeat them itself, but stops working for good when the
 * sign-in can't be renewed meanwhile; here that is a failure like any other.
 */
export async function runTransaction<T>(
  db: Firestore,
  steps: (write: Transaction) => Promise<T>,
): Promise<T> {
  for (let tries = 1; ; tries++) {
    try {
      return await tryTransaction(db, steps, { maxAttempts: 1 });
    } catch (error) {
      if (tries === mostTries || !passing.has((error as { code?: string }).code ?? '')) throw error;
    }
    // By chance a little more or less, so that two phones don't meet again.
    const pause = 1000 * 1.5 ** (tries - 1) * (0.5 + Math.random());
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

// Single writes that a screen confirms. Offline they fail, where the database's own functions would wait and
// send the change some time later.

export const setNow = <T>(
  place: DocumentReference<T>,
  record: WithFieldValue<T>,
  options: SetOptions = {},
): Promise<void> =>
  runTransaction(place.firestore, async (write) => {
    write.set(place, record, options);
  });

export const updateNow = <T>(place: DocumentReference<T>, changes: UpdateData<T>): Promise<void> =>
  runTransaction(place.firestore, async (write) => {
    write.update(place, changes as never);
  });

/** For a new record whose answer got lost. */
export const isStored = (place: DocumentReference): Promise<boolean> =>
  getDocFromServer(place).then(
    (found) => found.exists(),
    () => false,
  );

export const deleteNow = (place: DocumentReference): Promise<void> =>
  runTransaction(place.firestore, async (write) => {
    write.delete(place);
  });
