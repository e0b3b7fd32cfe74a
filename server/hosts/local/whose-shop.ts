// The sample store is for everybody to try; another one is somebody's own.
import type { Db } from '../../db.ts';
import { read } from '../../records.ts';

const SAMPLE = `Sign in with one of these numbers; the code appears in this window:
  90000 00006  Meera, a customer        90000 00003  Dev, a delivery agent
  90000 00001  Anita, administrator     90000 00005  Vikram, a vendor
  90000 00002  Manoj, a manager         any other    a new customer`;

/** Undefined in the sample store. */
export async function ownShop(db: Db): Promise<string | undefined> {
  const { storeName } = await read<{ storeName: string }>(db, 'settings/store');
  const isSample = storeName === 'Corner Shop' && !(await db.get('secrets/services'));
  return isSample ? undefined : storeName || 'my shop';
}

/** For the window in which the store runs. */
export async function whoSignsIn(db: Db): Promise<string> {
  if (!(await ownShop(db))) return SAMPLE;
  const { phoneNo } = await read<{ phoneNo: string }>(db, 'secrets/owner');
  if (phoneNo) return `Its administrator signs in as ${phoneNo}; the code appears in this window.`;
  const admins = await db.count('users', { where: [['role', '==', 'admin']] });
  return admins > 0
    ? 'Codes for signing in appear in this window.'
    : 'Its administrator signs up in the app, and gets the role "admin" by npm run role.';
}
