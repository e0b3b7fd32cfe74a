// The store's work that no write sets off.
import { isDeepStrictEqual } from 'node:util';
import { clockOf } from '../../common/clock.ts';
import { settleUntold } from './untold.ts';
import { deliverSubscriptions } from '../bookings/subscriptions.ts';
import { isoDay } from '../days.ts';
import { keepHome } from '../home.ts';
import type { Host } from '../host.ts';
import { read, type StoreSettings } from '../records.ts';
import type { Reaction } from './reaction.ts';

/** So long after midnight the day's work begins. */
const START = 15 * 60_000;

export async function runDaily(host: Host): Promise<void> {
  await tellClock(host);
  await deliverSubscriptions(host);
  await settleUntold(host);
  await keepHome(host);
}

/** For phones in other zones. The store's owner may have moved it. */
export async function tellClock({ db, zone }: Host): Promise<void> {
  const store = 'settings/store';
  const [told, clock] = [(await read<StoreSettings>(db, store)).clock, clockOf(zone)];
  if (!isDeepStrictEqual(told, clock)) await db.set(store, { clock }, { merge: true });
}

export const clockReactions: Reaction[] = [{ on: 'settings/environment', run: tellClock }];

/** Runs the daily work now, and in every night of the store's own zone; answers how to stop that. */
export function keepDays(host: Host, work = runDaily): () => void {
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
