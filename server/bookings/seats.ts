// A slot takes so many bookings, or appointments. The store gives its seats away one after the other.
import { clock, isoDay, minutesOf } from '../days.ts';
import type { Doc, Fields, Transaction } from '../db.ts';
import { refused } from '../calls/callers.ts';
import type { Host } from '../host.ts';
import { type Product, read } from '../records.ts';

export type SlotKind = 'bookings' | 'appointments';

interface Slot {
  start: string;
  end: string;
  slotLimit?: number;
}

interface Week {
  name?: string;
  schedules?: { day: string; active?: boolean; schedule?: Slot[] }[];
}

export interface Bookable extends Product {
  allowPayment?: boolean;
  scheduleData?: Week;
  appointment?: { schedules?: { single?: Week; variant?: Week[] } };
}

export interface Schedule {
  active?: boolean;
  date: string;
  day: string;
  slot: Slot;
}

export interface NewBooking extends Fields {
  user: Fields & { id: string };
  item: Fields & { id: string; variant?: string };
  vendor?: { id: string };
  schedule?: Schedule | null;
}

type Booked = NewBooking & {
  status?: string;
  createdAt?: Date;
  /** When its customer last wanted to pay. */
  keptAt?: Date;
};

/** So long a customer may take to pay for a seat that is kept. */
const KEPT_FOR = 30 * 60_000;

/** Writes the booking once, if its slot still has a seat. What has to be paid keeps its seat for a while. */
export async function book(
  host: Host,
  kind: SlotKind,
  id: string,
  booking: NewBooking,
): Promise<'added' | 'not_available'> {
  const { item, schedule, user } = booking;
  const path = `${kind}/${id}`;
  return host.db.transaction(async (documents) => {
    const known = await documents.get<Booked>(path);
    if (known && known.data.user.id !== user.id) throw refused();
    if (known) return 'added';
    const product = await documents.get<Bookable>(`products/${item.id}`);
    if (!product || product.data.status === false) return 'not_available';
    if (schedule?.active && !(await hasSeat(host, documents, kind, booking, product.data))) {
      return 'not_available';
    }
    const allowPayment = kind === 'bookings' && product.data.allowPayment === true;
    documents.set(path, {
      ...booking,
      vendor: { id: product.data.vendorId ?? '' },
      ...(kind === 'bookings' && {
        item: { ...item, allowPayment },
        payment: { required: allowPayment },
      }),
      status: allowPayment ? 'pending' : 'accepted',
      createdAt: host.now(),
    });
    return 'added';
  });
}

/** Moves a booking. One that has the slot already counts in it too. */
export async function moveBooking(
  host: Host,
  id: string,
  schedule: Schedule,
): Promise<'updated' | 'not_available' | 'is_over'> {
  return host.db.transaction(async (documents) => {
    const found = await findBooked(documents, id);
    if (!found) return 'not_available';
    const { data } = found.booking;
    if (data.status === 'rejected' || data.status === 'completed') return 'is_over';
    const moved = { ...data, schedule };
    if (!(await hasSeat(host, documents, 'bookings', moved, found.product))) {
      return 'not_available';
    }
    documents.update(found.booking.path, { schedule });
    return 'updated';
  });
}

/** Asked before a booking is paid: its seat may have gone to somebody else meanwhile. */
export async function keepSeat(
  host: Host,
  id: string,
  uid: string,
): Promise<'kept' | 'not_available'> {
  return host.db.transaction(async (documents) => {
    const found = await findBooked(documents, id);
    if (!found) return 'not_available';
    const { booking, product } = found;
    const { status, schedule, user } = booking.data;
    if (user.id !== uid) throw refused();
    if (status === 'rejected') return 'not_available';
    if (status !== 'pending' || !schedule?.active) return 'kept';
    const hasIt =
      isKept(host, booking) || (await hasSeat(host, documents, 'bookings', booking.data, product));
    if (!hasIt) return 'not_available';
    documents.update(booking.path, { keptAt: host.now() });
    return 'kept';
  });
}

async function findBooked(documents: Transaction, id: string) {
  const booking = await documents.get<Booked>(`bookings/${id}`);
  const product = booking && (await documents.get<Bookable>(`products/${booking.data.item.id}`));
  return booking && product && { booking, product: product.data };
}

const isSame = (one: Slot, other?: Slot) => one.start === other?.start && one.end === other.end;

const hasSeat = async (
  host: Host,
  documents: Transaction,
  kind: SlotKind,
  { item, schedule }: NewBooking,
  product: Bookable,
): Promise<boolean> =>
  (await openSlots(host, documents, kind, { item, ...schedule! }, product)).some((slot) =>
    isSame(slot, schedule!.slot),
  );

/** Whether a slot of a day such as "24-12-2026" has ended. One that ends at midnight or later lasts all day. */
function isOver(host: Host, date: string, { start, end }: Slot): boolean {
  const now = host.now();
  const [day, today] = [date.split('-').reverse().join('-'), isoDay(now, host.zone)];
  if (day !== today) return day < today;
  return minutesOf(start) < minutesOf(end) && minutesOf(end) <= clock(now, host.zone);
}

/** Of the day's slots those that still have a seat. */
export async function openSlots(
  host: Host,
  documents: Pick<Transaction, 'query'>,
  kind: SlotKind,
  { item, date, day }: Pick<NewBooking, 'item'> & Pick<Schedule, 'date' | 'day'>,
  product: Bookable,
): Promise<Slot[]> {
  const { single, variant = [] } = product.appointment?.schedules ?? {};
  const ofRow =
    item.variant === undefined ? single : variant.find((row) => row.name === item.variant);
  const week = kind === 'bookings' ? product.scheduleData : ofRow;
  const weekday = week?.schedules?.find((one) => one.day === day && one.active);

  const bookedOf = async (field: string, value: string) => {
    const where: [string, '==', unknown][] = [
      [field, '==', value],
      ['schedule.date', '==', date],
    ];
    const booked = await documents.query<Booked>(kind, { where });
    return booked.filter((one) => isKept(host, one)).map(({ data }) => data);
  };
  const ofItem = (await bookedOf('item.id', item.id)).filter(
    (one) => one.item.variant === item.variant,
  );
  const taken = (booked: Booked[], slot: Slot) =>
    booked.filter(({ schedule }) => isSame(slot, schedule?.slot)).length;
  const open = (weekday?.schedule ?? []).filter(
    (slot) => taken(ofItem, slot) < (slot.slotLimit ?? 0) && !isOver(host, date, slot),
  );

  // A vendor may take fewer at a time than all its services together.
  const { vendorId } = product;
  if (!vendorId || !(await read<{ active: boolean }>(host.db, 'features/multiVendor')).active) {
    return open;
  }
  const { appointmentSlotLimit } = await read<{ appointmentSlotLimit: number }>(
    host.db,
    `features/multiVendor/vendors/${vendorId}`,
  );
  if (!appointmentSlotLimit) return open;
  const ofVendor = await bookedOf('vendor.id', vendorId);
  return open.filter((slot) => taken(ofVendor, slot) < appointmentSlotLimit);
}

const isKept = (host: Host, { data: { status, createdAt, keptAt = createdAt } }: Doc<Booked>) =>
  status === 'accepted' ||
  (status === 'pending' && host.now().getTime() - (keptAt?.getTime() ?? 0) < KEPT_FOR);
