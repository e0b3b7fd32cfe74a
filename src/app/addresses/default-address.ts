import {
  type CollectionReference,
  type Transaction,
  getDocsFromServer,
  query,
  where,
} from 'firebase/firestore';

/** Only one address is the default. Finds those that were it before; the answered function takes their mark off. */
export async function findOtherDefaults(
  addresses: CollectionReference,
  id: string,
): Promise<(write: Transaction) => void> {
  const marked = await getDocsFromServer(query(addresses, where('defaultAddress', '==', true)));
  const others = marked.docs.filter((other) => other.id !== id);
  return (write) => others.forEach(({ ref }) => write.update(ref, { defaultAddress: false }));
}
