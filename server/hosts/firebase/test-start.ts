// Before the first test that runs on Cloud Firestore.
import { once } from 'node:events';
import { createServer } from 'node:net';
import { startFirestore } from '../../../scripts/firestore.ts';

export async function setup() {
  const free = createServer().listen(0, '127.0.0.1');
  await once(free, 'listening');
  const { port } = free.address() as { port: number };
  free.close();
  const firestore = await startFirestore(port);
  process.env['FIRESTORE_EMULATOR_HOST'] = `127.0.0.1:${port}`;
  return () => void firestore.kill();
}
