// Runs before each test file if the tests use Cloud Firestore.
import { inject } from 'vitest';
import { TestHost } from '../local/test-host.ts';
import { WatchedDb } from './watched-db.ts';

process.env['FIRESTORE_EMULATOR_HOST'] = inject('firestoreAddress');
TestHost.createEmulatedDb = () => new WatchedDb();
