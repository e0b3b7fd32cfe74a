// How a store of somebody's own begins.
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
  'settings/store': { ...(name && { storeName: name }), allowComment: true, allowStoreInfo: true },
  ...(owner && { 'secrets/owner': { phoneNo: wholeNumber(owner) } }),
  'secrets/services': { ...NO_KEYS },
});
