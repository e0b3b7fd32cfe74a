// Runs once before all tests that use Cloud Firestore, and starts its emulator.
import type { TestProject } from 'vitest/node';
import { findFreePort, startFirestoreEmulator } from '../../../scripts/firestore.ts';

declare module 'vitest' {
  interface ProvidedContext {
    firestoreAddress: string;
  }
}

export async function setup(project: TestProject) {
  const port = await findFreePort();
  const firestore = await startFirestoreEmulator(port);
  // Don't set an environment variable here: the tests on the local server would get it too, and change the same documents.
  project.provide('firestoreAddress', `127.0.0.1:${port}`);
  return () => void firestore.kill();
}
