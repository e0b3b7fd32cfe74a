// How a store of somebody's own begins.
import { clockOf } from '../../common/clock.ts';
import { countryCodeOf, wholeNumber } from '../phone-number.ts';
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
export function firstRecords(calendar: Calendar, { name, owner }: Shop): Records {
  const phoneNo = owner && wholeNumber(owner);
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
