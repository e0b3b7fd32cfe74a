// A server with its own rules and functions, to check that it works with the Firebase SDK. Arguments: the data folder, and the
// first of four ports.
import { createServer } from 'node:http';
import { join } from 'node:path';
import { CallError } from '../calls/function.ts';
import type { Host } from '../host.ts';
import { LocalAccounts } from '../hosts/local/accounts.ts';
import { LocalFiles } from '../hosts/local/files.ts';
import { SignInTokens } from '../hosts/local/tokens.ts';
import { authHandler } from '../protocol/auth.ts';
import { firestoreHandler } from '../protocol/firestore.ts';
import { functionsHandler } from '../protocol/functions.ts';
import { handleCors } from '../protocol/http.ts';
import { storageHandler } from '../protocol/storage.ts';
import { AccessRules, FileRules } from '../database/access.ts';
import { KeyValueStore, openDatabase } from '../database/file.ts';
import { Documents } from '../database/documents.ts';
import { decodeFields } from '../database/values.ts';

const RULES = `
rules_version = '2';
service cloud.firestore {
  match /databases/{database}/documents {
    match /{collection}/{id} {
      allow read, write: if collection != 'secrets';
      match /{inner}/{innerId} { allow read, write: if true; }
    }
    match /secrets/{id} {
      allow read: if resource.data.owner == request.auth.uid || resource.data.open == true;
      allow create: if request.resource.data.open == true;
    }
  }
}`;
const FILE_RULES = `
rules_version = '2';
service firebase.storage { match /b/{bucket}/o { match /{path=**} { allow read, write: if request.auth != null; } } }`;

const [folder = '', port = '0'] = process.argv.slice(2);
const sqlite = openDatabase(folder);
// Allows queries without an index, because the checks use many that the app doesn't need.
const documents = new Documents(sqlite, { checkQuery: () => {} });
const accounts = new LocalAccounts(sqlite);
const tokens = new SignInTokens(new KeyValueStore(sqlite), accounts);
const read = (path: string) => {
  const found = documents.read(path);
  return found && decodeFields(found.fields);
};
const database = firestoreHandler(documents, new AccessRules(RULES, read), tokens.identify);
const files = new LocalFiles(sqlite, join(folder, 'files'), `http://127.0.0.1:${Number(port) + 2}`);
const functions = functionsHandler(
  { log: console.error } as unknown as Host,
  {
    'proof-echo': async (_, argument, caller) => ({ argument, uid: caller?.uid ?? null }),
    'proof-refuse': async () => {
      throw new CallError('not-found', 'Sold out');
    },
  },
  tokens.identify,
);

const ports = [
  createServer((request, response) => {
    const { searchParams } = new URL(request.url!, 'http://store');
    if (searchParams.has('CI'))
      console.log(searchParams.get('CI') === '1' ? 'polled' : 'streamed', searchParams.get('SID'));
    database(request, response);
  }),
  createServer(authHandler(accounts, tokens, '123456')),
  createServer(storageHandler(files, new FileRules(FILE_RULES, read), tokens.identify, () => {})),
  createServer((request, response) => {
    if (!handleCors(request, response)) void functions(request, response);
  }),
];
await Promise.all(
  ports.map(
    (server, i) => new Promise<void>((done) => server.listen(Number(port) + i, '127.0.0.1', done)),
  ),
);
console.log('ready');

process.on('SIGTERM', () => {
  database.close();
  sqlite.close();
  process.exit();
});
