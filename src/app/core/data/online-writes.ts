import { retryUntilAnswered } from '../network/retry-until-answered';
import {
  type DocumentReference,
  type DocumentSnapshot,
  type Firestore,
  type SetOptions,
  type Transaction,
  type UpdateData,
  type WithFieldValue,
  getDocFromServer,
  tryTransaction,
} from './firestore';

/**
 * Runs a transaction, with retries. Use it instead of Firestore's own `runTransaction`, which stops working for good if the
 * sign-in can't be renewed during a retry. Here, that is an error like any other.
 */
export const runTransaction = <T>(
  db: Firestore,
  updateFunction: (transaction: Transaction) => Promise<T>,
): Promise<T> =>
  retryUntilAnswered((isLate) => {
    const updateInTime = async (transaction: Transaction) => {
      const result = await updateFunction(transaction);
      // If this attempt is late, the next one is already running, or the user has been told that saving failed.
      if (isLate()) throw new Error('Given up.');
      return result;
    };
    return tryTransaction(db, updateInTime, { maxAttempts: 1 });
  });

// Use these functions for single writes that a screen confirms. Offline they fail. Firestore's own functions would wait, and send
// the change some time later.

export const setDocOnline = <T>(
  ref: DocumentReference<T>,
  record: WithFieldValue<T>,
  options: SetOptions = {},
): Promise<void> =>
  runTransaction(ref.firestore, async (transaction) => {
    transaction.set(ref, record, options);
  });

export const updateDocOnline = <T>(
  ref: DocumentReference<T>,
  changes: UpdateData<T>,
): Promise<void> =>
  runTransaction(ref.firestore, async (transaction) => {
    transaction.update(ref, changes as never);
  });

/** Reads a document's current state from the server, with retries. */
export const readDocOnline = <T>(ref: DocumentReference<T>): Promise<DocumentSnapshot<T>> =>
  retryUntilAnswered(() => getDocFromServer(ref));

/** Whether a new record has been stored although the response got lost. False if that can't be found out. */
export const isStored = (ref: DocumentReference): Promise<boolean> =>
  readDocOnline(ref).then(
    (found) => found.exists(),
    () => false,
  );

export const deleteDocOnline = (ref: DocumentReference): Promise<void> =>
  runTransaction(ref.firestore, async (transaction) => {
    transaction.delete(ref);
  });
