// The store's work that no write sets off.
import { isDeepStrictEqual } from 'node:util';
import { storeClockIn } from '../../common/clock.ts';
import { settleUnreportedPayments } from './unreported-payments.ts';
import { deliverSubscriptions } from '../bookings/subscriptions.ts';
import { isoDay } from '../days.ts';
import { updateHomeRecord } from '../home.ts';
import type { Host } from '../host.ts';
import { readFields, type StoreSettings } from '../records.ts';
import type { Reaction } from './reaction.ts';

/** So long after midnight the day's work begins. */
const START = 15 * 60_000;

export async function runDaily(host: Host): Promise<void> {
  await publishStoreClock(host);
  await deliverSubscriptions(host);
  await settleUnreportedPayments(host);
  await updateHomeRecord(host);
}

/** For phones in other zones. The store's owner may have moved it. */
export async function publishStoreClock({ db, zone }: Host): Promise<void> {
  const store = 'settings/store';
  const [told, clock] = [(await readFields<StoreSettings>(db, store)).clock, storeClockIn(zone)];
  if (!isDeepStrictEqual(told, clock)) await db.set(store, { clock }, { merge: true });
}

export const clockReactions: Reaction[] = [{ on: 'settings/environment', run: publishStoreClock }];

/** Runs the daily work now, and in every night of the store's own zone; answers how to stop that. */
export function scheduleDailyWork(host: Host, work = runDaily): () => void {
  let done = '';
  const look = () => {
    const day = isoDay(new Date(host.now().getTime() - START), host.zone);
    if (day === done) return;
    done = day;
    work(host).catch((error: unknown) => host.log(error, 'daily work'));
  };
  look();
  // A machine that has slept through the night does it when it wakes up: no timer counts the hours of its sleep.
  const timer = setInterval(look, 60_000).unref();
  return () => clearInterval(timer);
}
