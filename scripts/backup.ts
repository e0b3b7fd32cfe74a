// `npm run backup -- <folder>`: copies the store's data there, also while it runs.
import { resolve } from 'node:path';
import { asOwner, complain } from './owner.ts';

const [folder, ...more] = process.argv.slice(2);
if (!folder || more.length > 0) complain('Say where to: npm run backup -- ../backups/monday');
if (process.env['PROJECT']) {
  complain('Google makes the backups of a store in the cloud: Firestore, "Disaster recovery".');
}
const order = { to: resolve(folder) };
await asOwner('backup', order, (host) => host.backUp(order.to));
console.log(`The store is copied. To go back to it: DATA=${folder} npm start`);
