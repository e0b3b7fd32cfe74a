import { type Firestore, type QuerySnapshot, collection } from 'firebase/firestore';
import { recordsFrom } from '../core/records-from';

/** The products whose names begin with the text, which takes no search engine. */
export const productsByName = (
  db: Firestore,
  text: string,
  most?: number,
): Promise<QuerySnapshot> =>
  recordsFrom(collection(db, 'products'), 'nameToSearch', text.trim().toLowerCase(), most);
