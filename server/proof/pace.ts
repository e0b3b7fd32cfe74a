// Measures how long a page waits until another client sees its write, and for a function that does nothing.
import { initializeApp } from 'firebase/app';
import {
  connectFirestoreEmulator,
  doc,
  getFirestore,
  onSnapshot,
  setDoc,
} from 'firebase/firestore';
import { connectFunctionsEmulator, getFunctions, httpsCallable } from 'firebase/functions';

/** Returns times in milliseconds. */
export async function measureSpeed(
  port: number,
  rounds: number,
): Promise<Record<'live' | 'call', number[]>> {
  const [writer, reader] = ['writer', 'reader'].map((name) => {
    const db = getFirestore(initializeApp({ projectId: 'corner-shop', apiKey: 'local' }, name));
    connectFirestoreEmulator(db, '127.0.0.1', port);
    return db;
  });
  const functions = getFunctions(initializeApp({ projectId: 'corner-shop' }));
  connectFunctionsEmulator(functions, '127.0.0.1', port + 3);
  const echo = httpsCallable(functions, 'proof-echo');

  let handleNumber: (n: number) => void = () => {};
  onSnapshot(doc(reader!, 'pace/a'), (snapshot) => handleNumber(snapshot.data()?.['n'] as number));
  const writeAndReceive = (n: number) =>
    new Promise<void>((done) => {
      handleNumber = (now) => now === n && done();
      void setDoc(doc(writer!, 'pace/a'), { n });
    });
  const result = { live: [] as number[], call: [] as number[] };
  const time = async (work: Promise<unknown>, startTime = performance.now()) => {
    await work;
    return performance.now() - startTime;
  };
  for (let n = 0; n < rounds; n++) {
    result.live.push(await time(writeAndReceive(n)));
    result.call.push(await time(echo()));
  }
  return result;
}
