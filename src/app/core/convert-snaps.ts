import type { QuerySnapshot } from 'firebase/firestore';

/** A query's documents as records, each with the document's own id, whatever it says of itself. */
export function convertSnaps<T>(snaps: Pick<QuerySnapshot, 'docs'>): (T & { id: string })[] {
  return snaps.docs.map((snap) => ({ ...(snap.data() as T), id: snap.id }));
}
