import {
  type CollectionReference,
  type QuerySnapshot,
  endAt,
  getDocsFromServer,
  limit,
  orderBy,
  query,
  startAt,
} from 'firebase/firestore';

/** Of a beginning that too many share; typing on narrows it. */
export const atOnce = 50;

/** The records whose field begins with the text. */
export const recordsFrom = (
  list: CollectionReference,
  field: string,
  beginning: string,
  most = atOnce,
): Promise<QuerySnapshot> =>
  getDocsFromServer(
    // No text goes on with a character beyond the last one.
    query(list, orderBy(field), startAt(beginning), endAt(`${beginning}\uf8ff`), limit(most)),
  );
