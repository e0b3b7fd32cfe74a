import type { QuerySnapshot } from 'firebase/firestore';

/** A query's documents as records, each with its id; a stored field `id` wins. */
export function convertSnaps<T>(snaps: Pick<QuerySnapshot, 'docs'>): (T & { id: string })[] {
  return snaps.docs.map((snap) => ({ id: snap.id, ...(snap.data() as T) }));
}
