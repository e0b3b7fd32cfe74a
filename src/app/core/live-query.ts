import { type Query, type QuerySnapshot, type Unsubscribe, onSnapshot } from 'firebase/firestore';

/**
 * Follows a list, now and after each change. The server itself answers, never the phone from the few documents that it
 * happens to hold; offline what is on the screen stays.
 */
export const followList = (
  list: Query,
  answer: (found: QuerySnapshot) => void,
  fail: (error: unknown) => void,
): Unsubscribe =>
  onSnapshot(
    list,
    { includeMetadataChanges: true },
    (found) => {
      if (!found.metadata.fromCache) answer(found);
    },
    fail,
  );
