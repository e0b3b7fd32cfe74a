import { UserFacingError } from '../dialogs/user-facing-error';
import { type CollectionReference, getDocsFromServer, limit, query, where } from './firestore';

/** Fails with the message `taken` if another record of the list has the same name. `id` is the record that gets the name. */
export async function expectUniqueName(
  records: CollectionReference,
  { id, name, taken }: { id: string; name: string; taken: string },
): Promise<void> {
  const snapshot = await getDocsFromServer(query(records, where('name', '==', name), limit(2)));
  if (snapshot.docs.some((other) => other.id !== id)) throw new UserFacingError(taken);
}
