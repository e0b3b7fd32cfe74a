import { rounded } from '../../common/money.ts';
import type { ParcelRates } from '../../common/parcel.ts';
import type { Caller, Host } from '../host.ts';
import { positionOf } from '../orders/checkout.ts';
import { type Address, read } from '../records.ts';
import { record } from '../calls/arguments.ts';
import { signedIn } from '../calls/callers.ts';

/** What the way of a parcel costs; nothing while it isn't known where it goes. */
export async function getPickDropCost(host: Host, argument: unknown, caller: Caller) {
  await signedIn(host, caller);
  const { obj } = record<{ obj: unknown }>(argument);
  const { pickup, drop } = record<{ pickup: Address; drop: Address }>(obj, 'The parcel');
  const from = positionOf(pickup);
  const to = positionOf(drop);
  const { costPerKm } = await read<ParcelRates>(host.db, 'features/pickDrop');
  if (!from || !to || !costPerKm) return null;
  return rounded((await host.geo.distance(from, to)) * costPerKm);
}
