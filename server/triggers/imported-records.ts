import { isDeepStrictEqual } from 'node:util';
import { boolean, convertFields, object } from '../../common/setting-types.ts';
import type { Fields } from '../db.ts';
import type { Trigger } from './trigger.ts';
import { VENDORS } from './vendors.ts';

/** The switches that decide about a product's availability, price and payment. */
const PRODUCT_BOOLEANS = {
  allowPayment: boolean(),
  gstExclusive: boolean(),
  isCod: boolean(),
  isPriceList: boolean(),
  status: boolean(),
  stopWhenNoQty: boolean(),
};

/** The switches of records that the owner may import. */
const BOOLEANS_BY_PATH = {
  'features/coupons/codes/{id}': {
    codAvailable: boolean(),
    specificUsers: object({ isAllowed: boolean() }),
  },
  [`${VENDORS}/{id}`]: { active: boolean(), activeByVendor: boolean() },
  'products/{id}': PRODUCT_BOOLEANS,
  'products/{id}/options/{option}': PRODUCT_BOOLEANS,
};

/** Replaces the texts "true" and "false", which some import tools write. Otherwise, "false" would count as true. */
export const importTriggers = Object.entries(BOOLEANS_BY_PATH).map(([on, switches]): Trigger => ({
  on,
  isParallel: true,
  async run(host, { after }) {
    if (!after) return;
    const changes = Object.entries(convertFields(switches, after.data) as Fields).filter(
      ([name, value]) => value !== undefined && !isDeepStrictEqual(value, after.data[name]),
    );
    if (changes.length > 0) await host.db.update(after.path, Object.fromEntries(changes));
  },
}));
