import {
  type Bookable,
  book,
  keepSeat,
  moveBooking,
  openSlots,
  type NewBooking,
  type Schedule,
  type SlotKind,
} from '../bookings/seats.ts';
import type { Caller, Host } from '../host.ts';
import { withTimes } from '../orders/place.ts';
import { id, isId, isRecord, readable, record, text } from '../calls/arguments.ts';
import { isStaff, refused, signedIn } from '../calls/callers.ts';
import { CallError } from '../calls/function.ts';

/** Books a service under the id that the client has chosen. */
export const addBooking = (host: Host, argument: unknown, caller: Caller) =>
  add(host, 'bookings', argument, caller);

export const addAppointment = (host: Host, argument: unknown, caller: Caller) =>
  add(host, 'appointments', argument, caller);

/** Which slots of a day still have a seat. Nobody needs to see for that who has taken the others. */
export async function getOpenSlots(host: Host, argument: unknown, caller: Caller) {
  await signedIn(host, caller);
  const asked = record(argument);
  const item = record<NewBooking['item']>(asked['item'], 'The service');
  const kind = asked['kind'] === 'appointments' ? 'appointments' : 'bookings';
  const product = await host.db.get<Bookable>(`products/${id(item.id, 'The service')}`);
  if (!product) return { slots: [] };
  const day = { date: text(asked['date'], 'The date'), day: text(asked['day'], 'The day') };
  const which = { item: item as NewBooking['item'], ...day };
  const slots = await openSlots(host, host.db, kind, which, product.data);
  return { slots: slots.map(({ start, end }) => ({ start, end })) };
}

/** For the staff, and for the vendor of the service. */
export async function changeBookingSlot(host: Host, argument: unknown, caller: Caller) {
  const person = await signedIn(host, caller);
  const asked = record(argument);
  const booking = id(asked['id'], 'The booking');
  const schedule = record<Schedule>(asked['schedule'], 'The slot');
  record(schedule.slot, 'The slot');
  readable(schedule, 'The slot');
  const known = await host.db.get<NewBooking>(`bookings/${booking}`);
  const isTheirs = person.role === 'vendor' && known?.data.vendor?.id === person.uid;
  if (!isTheirs && !(await isStaff(host, person, 'booking-orders'))) throw refused();
  return { status: await moveBooking(host, booking, schedule as Schedule) };
}

/** Asked before a booking is paid. */
export async function keepBookedSlot(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  return { status: await keepSeat(host, id(record(argument)['id'], 'The booking'), uid) };
}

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
