import { type DocumentReference, getDoc } from 'firebase/firestore';
import { settingsFrom } from '../../../common/settings.ts';

/** Settings of the store; undefined when nobody has saved any. With `getDocFromServer` never from the phone's memory. */
export async function readSettings<T>(
  place: DocumentReference,
  ask = getDoc,
): Promise<T | undefined> {
  const stored = (await ask(place)).data();
  return stored && settingsFrom<T>(stored);
}
