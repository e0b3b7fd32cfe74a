// What the machine's owner can do to the store, by `npm run reset` and `npm run role`.
import { seed } from '../../seed/seed.ts';
import type { LocalHost } from './host.ts';

/** What was asked for can't be done; the message says why. */
export class ToolError extends Error {}

/** Puts the sample store, or another beginning, in the place of everything that there is. */
export async function reset(host: LocalHost, begin = seed): Promise<void> {
  await host.background.clear();
  // Until all is there, the next start begins anew.
  host.notes.set('seeded', '');
  host.documents.clear();
  host.accounts.clear();
  await host.files.clear();
  host.search.clear();
  await begin(host);
  await host.background.settled();
  host.notes.set('address', host.publicAddress);
  host.notes.set('seeded', 'yes');
}

const ROLES = ['user', 'admin', 'manager', 'deliveryAgent', 'vendor'];

/** Gives a person a role; a manager may open the pages named. Answers the person's name. */
export async function giveRole(
  { accounts, db, now }: Pick<LocalHost, 'accounts' | 'db' | 'now'>,
  phone: string,
  role: string,
  pages: string[],
): Promise<string> {
  if (!ROLES.includes(role)) throw new ToolError(`The roles are ${ROLES.join(', ')}.`);
  const digits = phone.replace(/[^\d+]/g, '');
  const phoneNo = digits.startsWith('+') ? digits : `+91${digits}`;
  // Who has proven to have the number: anybody could write it into the own record.
  const account = await accounts.findByPhone(phoneNo);
  const person = account && (await db.get<{ name?: string }>(`users/${account.uid}`));
  if (!person) throw new ToolError(`Nobody has signed up with ${phoneNo} yet.`);
  const { id, data } = person;
  const name = data.name || phoneNo;
  const managerPath = `features/managers/managersList/${id}`;
  const vendorPath = `features/multiVendor/vendors/${id}`;
  await db.transaction(async (documents) => {
    const manager = await documents.get(managerPath);
    const vendor = await documents.get(vendorPath);
    documents.update(`users/${id}`, { role, active: true });
    if (role === 'manager') documents.set(managerPath, { active: true, permissions: pages });
    else if (manager) documents.update(managerPath, { active: false });
    if (role !== 'vendor' || vendor) return;
    documents.set(vendorPath, {
      name,
      displayName: name,
      phone: phoneNo,
      active: true,
      activeByVendor: true,
      approveAllProducts: false,
      categories: [],
      brands: [],
      createdAt: now(),
    });
  });
  return name;
}
