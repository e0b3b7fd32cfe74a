// Takes everything personal of a customer out of the store. The orders stay: the books need them.
import type { Db } from './db.ts';
import type { Host } from './host.ts';

export async function forget(host: Host, uid: string): Promise<void> {
  const user = `users/${uid}`;
  const collections = [
    `${user}/addresses`,
    `${user}/cart`,
    `${user}/wishlist`,
    `${user}/walletTransactions`,
    ...['access', 'products', 'search'].map((kind) => `${user}/analytics/${kind}/data`),
    `chats/${uid}/messages`,
  ];
  for (const collection of collections) await empty(host.db, collection);
  await host.db.delete(`chats/${uid}`);
  await host.db.delete(`userMetaData/${uid}`);
  for (const prefix of [`profile/${uid}/`, `chats/${uid}/`]) {
    for (const path of await host.files.list(prefix)) await host.files.delete(path);
  }
  if (!(await host.db.get(user))) return;
  await host.db.update(user, {
    name: '',
    lowercaseName: '',
    email: '',
    phoneNo: '',
    dP: '',
    defaultAddress: null,
    deviceTokens: [],
    active: false,
  });
}

async function empty(db: Db, collection: string): Promise<void> {
  for (const { path } of await db.query(collection)) await db.delete(path);
}
