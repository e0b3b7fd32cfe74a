import { type DocumentReference, getDoc } from 'firebase/firestore';
import { effectiveSettings } from '../../../../common/settings.ts';

/** What holds in the store; undefined when nobody has said anything of it. With `getDocFromServer` never from the phone's memory. */
export async function readSettings<T>(
  ref: DocumentReference,
  ask = getDoc,
): Promise<T | undefined> {
  return effectiveSettings<T>(ref.path, (await ask(ref)).data());
}
