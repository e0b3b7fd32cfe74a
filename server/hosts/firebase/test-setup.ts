// Runs before each test file if the tests use Cloud Firestore.
import { TestHost } from '../local/test-host.ts';
import { WatchedDb } from './watched-db.ts';

TestHost.documentsElsewhere = () => new WatchedDb();
