// Before the first test that runs on Cloud Firestore.
import { freePort, startFirestore } from '../../../scripts/firestore.ts';

export async function setup() {
  const port = await freePort();
  const firestore = await startFirestore(port);
  process.env['FIRESTORE_EMULATOR_HOST'] = `127.0.0.1:${port}`;
  return () => void firestore.kill();
}
