import { isDeepStrictEqual } from 'node:util';
import type { VendorRecord } from '../../common/records.ts';
import type { Doc, Fields, Query } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order, User } from '../records.ts';
import { optionsOf } from '../search-record.ts';
import type { Reaction } from './reaction.ts';

export const VENDORS = 'features/multiVendor/vendors';

export interface Vendor extends Partial<VendorRecord> {
  /** What names the record that it took the place of is still to follow. */
  movedFrom?: string;
}

/** What a vendor's products tell of the vendor. */
export const vendorFieldsOfProduct = ({ name, displayName, active, activeByVendor }: Vendor) => ({
  vendorName: displayName || name || '',
  // Whom the staff has switched off can't open the app, and so can't prepare anything.
  inactiveByVendor: active === false || activeByVendor === false,
});

/** Whoever has proven to have the vendor's number, and has no shop yet. */
async function ownerOf(host: Host, { phone }: Vendor): Promise<Doc<User> | undefined> {
  const account = phone ? await host.accounts.findByPhone(phone) : undefined;
  const user = account && (await host.db.get<User>(`users/${account.uid}`));
  const role = user?.data.role ?? 'user';
  const isFree =
    role === 'user' || (role === 'vendor' && !(await host.db.get(`${VENDORS}/${user!.id}`)));
  return isFree ? user : undefined;
}

/** A vendor works under the own uid, which the staff doesn't know when it writes the record. */
async function handOver(host: Host, { id, path, data }: Doc): Promise<boolean> {
  const user = await ownerOf(host, data);
  if (!user || user.id === id) return false;
  await host.db.transaction(async (documents) => {
    const record = await documents.get(path);
    if (!record) return;
    documents.set(`${VENDORS}/${user.id}`, { ...record.data, movedFrom: id });
    documents.delete(path);
    documents.update(user.path, { role: 'vendor' });
  });
  return true;
}

/** Changes all records that the vendor stands in, as they are by then. */
async function changeAll<T>(
  host: Host,
  collection: string,
  which: NonNullable<Query['where']>[number],
  changes: (record: T) => Fields,
): Promise<void> {
  for (const { path } of await host.db.query(collection, { where: [which] })) {
    await host.db.transaction(async (documents) => {
      const record = await documents.get<T>(path);
      if (record) documents.update(path, changes(record.data));
    });
  }
}

/** Where a vendor is named beside goods and the lines of orders. */
const NAMED = [
  ['orders', 'vendorId'],
  ['bookings', 'vendor.id'],
  ['appointments', 'vendor.id'],
  ['subscriptions', 'product.vendorId'],
  ['features/multiRegion/regions', 'vendorId'],
] as const;

/** What the store had from or for the vendor before the vendor signed up is the vendor's as well. */
async function rename(host: Host, from: string, to: string): Promise<void> {
  const renamed = (id: string) => (id === from ? to : id);
  await changeAll<Order>(host, 'orders', ['vendorIds', 'array-contains', from], (order) => ({
    vendorIds: order.vendorIds?.map(renamed),
    vendors: order.vendors?.map((vendor) => ({ ...vendor, id: renamed(vendor.id) })),
    products: order.products.map((line) => {
      if (line.vendorId !== from) return line;
      const { vendorStatus } = line;
      return {
        ...line,
        vendorId: to,
        ...(vendorStatus && { vendorStatus: { ...vendorStatus, id: to } }),
      };
    }),
  }));
  for (const [collection, field] of NAMED)
    await changeAll(host, collection, [field, '==', from], () => ({ [field]: to }));
  await changeAll<{ vendorsList: string[] }>(
    host,
    'widgets',
    ['vendorsList', 'array-contains', from],
    ({ vendorsList }) => ({ vendorsList: vendorsList.map(renamed) }),
  );
}

/** The vendor may sign up after the staff have written the record. */
const newVendor: Reaction = {
  on: 'users/{uid}',
  async run(host, { before, after }) {
    if (before || !after) return;
    const phone = (await host.accounts.find(after.id))?.phoneNo;
    if (!phone) return;
    const query = { where: [['phone', '==', phone]], limit: 1 } satisfies Query;
    for (const record of await host.db.query(VENDORS, query)) await handOver(host, record);
  },
};

/** Whoever is no vendor any more shops again. */
async function dismiss(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [user, record] = await Promise.all([
      documents.get<User>(`users/${id}`),
      documents.get(`${VENDORS}/${id}`),
    ]);
    if (user?.data.role === 'vendor' && !record) documents.update(user.path, { role: 'user' });
  });
}

/** The access rules look at the account alone: whom the staff have switched off as a vendor is none there, either. */
const keepRights = (host: Host, id: string, isOff: boolean): Promise<void> =>
  host.db.transaction(async (documents) => {
    const user = await documents.get<User>(`users/${id}`);
    if (user && (user.data.isVendorOff ?? false) !== isOff)
      documents.update(user.path, { isVendorOff: isOff });
  });

const vendorAccount: Reaction = {
  on: `${VENDORS}/{id}`,
  async run(host, { before, after, params: { id = '' } }) {
    if (!after) return dismiss(host, id);
    if (await handOver(host, after)) return;
    const vendor = after.data as Vendor;
    await keepRights(host, id, vendor.active === false);
    const shown = vendorFieldsOfProduct(vendor);
    const { movedFrom } = vendor;
    if (movedFrom) {
      await updateProducts(host, movedFrom, { vendorId: after.id, ...shown });
      await rename(host, movedFrom, after.id);
      // Until then, a second try goes on with what is left.
      await host.db.update(after.path, { movedFrom: '' });
    } else if (before && !isDeepStrictEqual(vendorFieldsOfProduct(before.data), shown)) {
      await updateProducts(host, after.id, shown);
    }
  },
};

async function updateProducts(host: Host, vendorId: string, changes: Fields): Promise<void> {
  const products = await host.db.query('products', { where: [['vendorId', '==', vendorId]] });
  for (const product of products) {
    for (const { path, data } of [product, ...(await optionsOf(host.db, product))]) {
      const isDone = Object.entries(changes).every(([field, value]) => data[field] === value);
      if (!isDone) await host.db.update(path, changes);
    }
  }
}

export const vendorReactions: Reaction[] = [vendorAccount, newVendor];
