import {
  type DocumentReference,
  type SetOptions,
  type UpdateData,
  type WithFieldValue,
  runTransaction,
} from 'firebase/firestore';
import { changedFields } from './form-values';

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

/** Of a record that was read as `opened`, only what was changed since is written. Without it, the record is new. */
export const saveNow = (
  place: DocumentReference,
  record: object,
  opened: object | undefined,
): Promise<void> =>
  opened ? updateNow(place, changedFields(opened, record)) : setNow(place, record);

export const deleteNow = (place: DocumentReference): Promise<void> =>
  runTransaction(place.firestore, async (write) => {
    write.delete(place);
  });
