import type { QuerySnapshot } from 'firebase/firestore';

/**
 * A query's documents as records, each with the document's own id, whatever it says of itself. What the store has yet to give
 * its time has that of the phone until then.
 */
export function convertSnaps<T>(snaps: Pick<QuerySnapshot, 'docs'>): (T & { id: string })[] {
  return snaps.docs.map((snap) => ({
    ...(snap.data({ serverTimestamps: 'estimate' }) as T),
    id: snap.id,
  }));
}
