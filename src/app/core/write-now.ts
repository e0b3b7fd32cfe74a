import {
  type DocumentReference,
  type SetOptions,
  type UpdateData,
  type WithFieldValue,
  runTransaction,
} from 'firebase/firestore';

// Single writes that a screen confirms. Without a line they fail, where the database's own functions would wait and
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

export const deleteNow = (place: DocumentReference): Promise<void> =>
  runTransaction(place.firestore, async (write) => {
    write.delete(place);
  });
