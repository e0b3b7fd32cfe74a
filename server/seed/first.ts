// How a store of somebody's own begins.
import type { Host } from '../host.ts';
import { wholeNumber } from '../roles.ts';
import type { ServiceKeys } from '../services/keys.ts';
import { languages } from './languages.ts';
import type { Calendar, Records } from './sample.ts';
import { states } from './settings.ts';

export interface Shop {
  name?: string;
  /** The phone number of its first administrator. */
  owner?: string;
}

/** To be filled in by the owner. */
const NO_KEYS: ServiceKeys = {
  maps: '',
  algolia: { appId: '', adminKey: '', searchKey: '' },
  typesense: { address: '', adminKey: '', searchKey: '' },
};

/** What no screen can set, and no store does without. */
export const firstRecords = (calendar: Calendar, { name, owner }: Shop): Records => ({
  ...states(),
  ...languages(calendar),
  'settings/environment': name
    ? { storeName: name, razorpay: { description: name, theme: { color: '#2e7d32' } } }
    : {},
  ...(name && { 'settings/store': { storeName: name } }),
  ...(owner && { 'secrets/owner': { phoneNo: wholeNumber(owner) } }),
  'secrets/services': { ...NO_KEYS },
});

/** Writes the records that are missing, and nothing over what is there. */
export const begin = ({ db }: Pick<Host, 'db'>, records: Records): Promise<void> =>
  db.transaction(async (documents) => {
    const entries = Object.entries(records);
    const known = await Promise.all(entries.map(([path]) => documents.get(path)));
    for (const [position, [path, fields]] of entries.entries()) {
      if (!known[position]) documents.set(path, fields);
    }
  });
