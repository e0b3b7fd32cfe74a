// Takes everything personal of a customer out of the store. The orders stay: the books need them.
import type { Db } from './db.ts';
import type { Host } from './host.ts';

interface Subscription {
  payment?: { mode?: string };
}

/** With a `role` for who is gone for good: the staff's lists and what reaches all customers go by it. */
export async function forget(host: Host, uid: string, role?: 'gone'): Promise<void> {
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
  const plans = await host.db.query<Subscription>('subscriptions', {
    where: [['user.id', '==', uid]],
  });
  for (const { path, data } of plans) {
    // Nobody is left to take the goods and pay for them.
    if (data.payment?.mode === 'cash') await host.db.update(path, { active: false });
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
    ...(role && { role }),
  });
}

async function empty(db: Db, collection: string): Promise<void> {
  for (const { path } of await db.query(collection)) await db.delete(path);
}
