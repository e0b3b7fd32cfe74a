// How a store of somebody's own begins.
import { clockOf } from '../../common/clock.ts';
import { accountNumber, countryCodeOf } from '../../common/phone-number.ts';
import { StartError } from '../database/file.ts';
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
export async function firstRecords(calendar: Calendar, { name, owner }: Shop): Promise<Records> {
  const phoneNo = owner && (await accountNumber(owner, '+91'));
  if (owner && !phoneNo) {
    throw new StartError(
      `"${owner}" is no phone number. Write it with its country: "+49 151 23456789".`,
    );
  }
  return {
    ...states(),
    ...languages(calendar),
    'settings/environment': {
      ...(name && {
        storeName: name,
        razorpay: { description: name, theme: { color: '#2e7d32' } },
      }),
      // The sign-in begins with this country.
      ...(phoneNo && { defaultCountryCode: countryCodeOf(phoneNo) }),
    },
    'settings/store': {
      ...(name && { storeName: name }),
      allowComment: true,
      clock: clockOf(calendar.zone),
    },
    ...(phoneNo && { 'secrets/owner': { phoneNo } }),
    'secrets/services': { ...NO_KEYS },
  };
}
