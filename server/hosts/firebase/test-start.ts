// Runs once before all tests that use Cloud Firestore, and starts its emulator.
import { freePort, startFirestore } from '../../../scripts/firestore.ts';

export async function setup() {
  const port = await freePort();
  const firestore = await startFirestore(port);
  process.env['FIRESTORE_EMULATOR_HOST'] = `127.0.0.1:${port}`;
  return () => void firestore.kill();
}
