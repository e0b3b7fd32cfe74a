import {
  type Firestore,
  type QuerySnapshot,
  collection,
  endAt,
  getDocsFromServer,
  limit,
  orderBy,
  query,
  startAt,
} from 'firebase/firestore';

/** Of a beginning that too many share; typing on narrows it. */
export const atOnce = 50;

/** The products whose names begin with the text, which takes no search engine. */
export function productsByName(db: Firestore, text: string, most = atOnce): Promise<QuerySnapshot> {
  const start = text.trim().toLowerCase();
  const byName = orderBy('nameToSearch');
  // No name holds a character beyond this one.
  const end = `${start}\uf8ff`;
  return getDocsFromServer(
    query(collection(db, 'products'), byName, startAt(start), endAt(end), limit(most)),
  );
}
