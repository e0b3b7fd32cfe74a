// How a store of somebody's own begins.
import { storeClockIn } from '../../common/clock.ts';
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

/** Nobody else becomes the first administrator, and all customers begin with that country: none is guessed. */
export const lacksCountry = (typed: string): string =>
  `"${typed}" isn't a phone number with a country code, such as "+49 151 23456789".`;

/** What no screen can set, and no store does without. */
export async function firstRecords(calendar: Calendar, { name, owner }: Shop): Promise<Records> {
  const phoneNo = owner && (await accountNumber(owner, ''));
  if (owner && !phoneNo) throw new StartError(lacksCountry(owner));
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
      clock: storeClockIn(calendar.zone),
    },
    ...(phoneNo && { 'secrets/owner': { phoneNo } }),
    'secrets/services': { ...NO_KEYS },
  };
}
