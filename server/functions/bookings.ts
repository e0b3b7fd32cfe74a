import { book, type NewBooking, type SlotKind } from '../bookings/places.ts';
import type { Caller, Host } from '../host.ts';
import { withTimes } from '../orders/place.ts';
import { id, isId, isRecord, readable, text } from './arguments.ts';
import { signedIn } from './callers.ts';
import { CallError } from './function.ts';

/** Books a service under the id that the phone has chosen. */
export const addBooking = (host: Host, argument: unknown, caller: Caller) =>
  add(host, 'bookings', argument, caller);

export const addAppointment = (host: Host, argument: unknown, caller: Caller) =>
  add(host, 'appointments', argument, caller);

async function add(host: Host, kind: SlotKind, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  const { id: chosen, data } = isRecord(argument) ? argument : {};
  const booking = withTimes(data) as NewBooking;
  const { item, user, schedule } = isRecord(booking) ? booking : ({} as NewBooking);
  const isWhole = isId(item?.id) && isRecord(user) && (!schedule || isRecord(schedule.slot));
  if (!isWhole) throw new CallError('invalid-argument', 'The booking is missing or wrong.');
  text(JSON.stringify(readable(booking, 'The booking')), 'The booking', 100_000);
  const own = { ...booking, user: { ...user, id: uid } };
  return { status: await book(host, kind, id(chosen, 'The booking'), own) };
}
