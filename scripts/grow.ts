// `DATA=<folder> npm run grow`: creates the sample store as it would be after three busy years, in a folder of its own.
import { openDatabase } from '../server/database/file.ts';
import { LocalHost } from '../server/hosts/local/host.ts';
import { resetToSampleStore } from '../server/hosts/local/reset.ts';
import { growStore } from './large-store.ts';
import { exitWithMessage, parseArguments } from './owner.ts';

parseArguments();
const data = process.env['DATA'];
if (!data) exitWithMessage('Name a folder for the large sample store: DATA=<folder> npm run grow');
const sqlite = openDatabase(data);
const host = new LocalHost(sqlite, data, `http://localhost:${process.env['PORT'] ?? 4300}`);
const { ownName } = await resetToSampleStore(host, {});
if (ownName) exitWithMessage(`This is your own store, "${ownName}": nothing was deleted.`);
await growStore(host, sqlite);
sqlite.close();
console.log(`The large sample store is ready. To start it: DATA=${data} npm start`);
