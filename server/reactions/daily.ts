// The store's work that no write sets off.
import { isDeepStrictEqual } from 'node:util';
import { type ShopClock, clockOf } from '../../common/clock.ts';
import { settleUntold } from './untold.ts';
import { deliverSubscriptions } from '../bookings/subscriptions.ts';
import { keepHome } from '../home.ts';
import type { Host } from '../host.ts';
import { read } from '../records.ts';
import type { Reaction } from './reaction.ts';

const DAY = 24 * 60 * 60;
/** A quarter past midnight, in seconds. */
const START = 15 * 60;

export async function runDaily(host: Host): Promise<void> {
  await tellClock(host);
  await deliverSubscriptions(host);
  await settleUntold(host);
  await keepHome(host);
}

/** For phones in other zones. The store's owner may have moved it. */
async function tellClock({ db, zone }: Host): Promise<void> {
  const store = 'settings/store';
  const [told, clock] = [(await read<{ clock: ShopClock }>(db, store)).clock, clockOf(zone)];
  if (!isDeepStrictEqual(told, clock)) await db.set(store, { clock }, { merge: true });
}

export const clockReactions: Reaction[] = [{ on: 'settings/environment', run: tellClock }];

/** Runs the daily work now, and in every night of the store's own zone; answers how to stop that. */
export function keepDays(host: Host): () => void {
  let timer: NodeJS.Timeout;
  const run = () => {
    runDaily(host).catch((error: unknown) => host.log(error, 'daily work'));
    timer = setTimeout(run, secondsToStart(host.now(), host.zone) * 1000);
    timer.unref();
  };
  run();
  return () => clearTimeout(timer);
}

export function secondsToStart(now: Date, zone: string): number {
  const [hours = 0, minutes = 0, seconds = 0] = now
    .toLocaleTimeString('sv-SE', { timeZone: zone })
    .split(':')
    .map(Number);
  const since = hours * 3600 + minutes * 60 + seconds;
  return since < START ? START - since : DAY - since + START;
}
