// Before each file of tests that runs on Cloud Firestore.
import { TestHost } from '../local/test-host.ts';
import { WatchedDb } from './watched-db.ts';

TestHost.documentsElsewhere = () => new WatchedDb();
