import {
  type DocumentReference,
  type DocumentSnapshot,
  type Firestore,
  type SetOptions,
  type Transaction,
  type UpdateData,
  type WithFieldValue,
  getDocFromServer,
  runTransaction as tryTransaction,
} from 'firebase/firestore';
import { retryUntilAnswered } from '../network/retry-until-answered';

/**
 * Every transaction of the app. The database's client would repeat them itself, but stops working for good when the
 * sign-in can't be renewed meanwhile; here that is a failure like any other.
 */
export const runTransaction = <T>(
  db: Firestore,
  steps: (write: Transaction) => Promise<T>,
): Promise<T> =>
  retryUntilAnswered((isLate) => {
    const inTime = async (write: Transaction) => {
      const done = await steps(write);
      // The next try is under way by now, or the person has been told that this one failed.
      if (isLate()) throw new Error('Given up.');
      return done;
    };
    return tryTransaction(db, inTime, { maxAttempts: 1 });
  });

// Single writes that a screen confirms. Offline they fail, where the database's own functions would wait and
// send the change some time later.

export const setOnline = <T>(
  ref: DocumentReference<T>,
  record: WithFieldValue<T>,
  options: SetOptions = {},
): Promise<void> =>
  runTransaction(ref.firestore, async (write) => {
    write.set(ref, record, options);
  });

export const updateOnline = <T>(ref: DocumentReference<T>, changes: UpdateData<T>): Promise<void> =>
  runTransaction(ref.firestore, async (write) => {
    write.update(ref, changes as never);
  });

/** What stands by now, for whoever goes on from there. */
export const readOnline = <T>(ref: DocumentReference<T>): Promise<DocumentSnapshot<T>> =>
  retryUntilAnswered(() => getDocFromServer(ref));

/** For a new record whose answer got lost. */
export const isStored = (ref: DocumentReference): Promise<boolean> =>
  readOnline(ref).then(
    (found) => found.exists(),
    () => false,
  );

export const deleteOnline = (ref: DocumentReference): Promise<void> =>
  runTransaction(ref.firestore, async (write) => {
    write.delete(ref);
  });
