import { accountNumber } from '../common/phone-number.ts';
import type { Host } from './host.ts';
import { read } from './records.ts';

/** What the store's owner asked for can't be done; the message says why. */
export class ToolError extends Error {}

export interface RoleOrder {
  phone: string;
  role: string;
  pages: string[];
}

const ROLES = ['user', 'admin', 'manager', 'deliveryAgent', 'vendor'];

/** Gives a person a role; a manager may open the pages named. Answers the person's name. */
export async function giveRole(
  { accounts, db, now }: Pick<Host, 'accounts' | 'db' | 'now'>,
  { phone, role, pages }: RoleOrder,
): Promise<string> {
  if (!ROLES.includes(role)) throw new ToolError(`The roles are ${ROLES.join(', ')}.`);
  const { defaultCountryCode } = await read<{ defaultCountryCode: string }>(
    db,
    'settings/environment',
  );
  const phoneNo = (await accountNumber(phone, defaultCountryCode ?? '+91')) || phone;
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
