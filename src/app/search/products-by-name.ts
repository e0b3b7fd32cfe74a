import { type Firestore, type QueryConstraint, collection, query } from 'firebase/firestore';
import type { Product, ProductWithId } from '../catalogue/product';
import type { Part } from '../core/data/parts';
import { atOnce, recordsStartingWith } from '../core/data/records-from';

/** The products whose names begin with the text, which takes no search engine. */
export const productsByName = (
  db: Firestore,
  text: string,
  { most = atOnce, place = [] }: { most?: number; place?: QueryConstraint[] } = {},
): Promise<Part<ProductWithId>> => {
  const products = query(collection(db, 'products'), ...place);
  return recordsStartingWith<Product>(products, 'nameToSearch', text.trim().toLowerCase(), most);
};
