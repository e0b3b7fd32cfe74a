// What a curious customer can do in a browser's console, with the store's own client and signed in like the app.
import { initializeApp } from 'firebase/app';
import { connectAuthEmulator, browserLocalPersistence, initializeAuth } from 'firebase/auth';
import {
  collection,
  connectFirestoreEmulator,
  deleteDoc,
  doc,
  getDocFromServer,
  getDocsFromServer,
  getFirestore,
  query,
  setDoc,
  updateDoc,
  where,
} from 'firebase/firestore';
import { connectFunctionsEmulator, getFunctions, httpsCallable } from 'firebase/functions';
import { environment } from '../src/environments/environment.ts';

const port = Number(location.port);
const app = initializeApp(environment.firebase);
const auth = initializeAuth(app, { persistence: browserLocalPersistence });
connectAuthEmulator(auth, `http://localhost:${port + 2}`, { disableWarnings: true });
const db = getFirestore(app);
connectFirestoreEmulator(db, 'localhost', port + 1);
const functions = getFunctions(app);
connectFunctionsEmulator(functions, 'localhost', port + 4);

const ways = {
  read: (path: string) => getDocFromServer(doc(db, path)),
  list: (path: string) => getDocsFromServer(collection(db, path)),
  ordersOf: (uid: string) =>
    getDocsFromServer(query(collection(db, 'orders'), where('userId', '==', uid))),
  update: (path: string, changes: object) => updateDoc(doc(db, path), changes),
  set: (path: string, data: object) => setDoc(doc(db, path), data),
  delete: (path: string) => deleteDoc(doc(db, path)),
  call: (name: string, argument: object) => httpsCallable(functions, name)(argument),
};
export type Way = keyof typeof ways;

/** Returns "done" or the error code. "{me}" stands for the user's own ID. */
export async function attempt(way: Way, target: string, data: object): Promise<string> {
  await auth.authStateReady();
  const fill = (text: string) => text.replaceAll('{me}', auth.currentUser!.uid);
  return ways[way](fill(target), JSON.parse(fill(JSON.stringify(data))) as object).then(
    () => 'done',
    (error: { code: string }) => error.code.replace('functions/', ''),
  );
}
