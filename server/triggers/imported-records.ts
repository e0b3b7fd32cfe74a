import { isDeepStrictEqual } from 'node:util';
import { boolean, convertFields, object } from '../../common/setting-types.ts';
import type { Fields } from '../db.ts';
import type { Trigger } from './trigger.ts';
import { VENDORS } from './vendors.ts';

/** The switches of records that the owner may import. `correctProduct` converts those of products. */
const BOOLEANS_BY_PATH = {
  'features/coupons/codes/{id}': {
    codAvailable: boolean(),
    specificUsers: object({ isAllowed: boolean() }),
  },
  [`${VENDORS}/{id}`]: { active: boolean(), activeByVendor: boolean() },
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
