import { taxInside } from '../../../common/money.ts';
import type { UserAddress } from '../addresses/user-address';
import type { AddonSelection } from '../cart/addons';
import type { BookingSchedule, Product } from '../catalogue/product';
import type { Moment } from '../core/dates';
import { ChangedMeanwhileError } from '../core/merge';
import type { PaymentRecord } from '../payment/payment-record';

/** In the order of a booking's way; a rejected one goes no further. */
export type BookingStatus = 'pending' | 'accepted' | 'claimed' | 'completed' | 'rejected';

/** The tax in a booking's price. */
export interface BookingTax {
  /** In per cent. */
  value: number;
  /** It comes on top of the prices. */
  isExclusive: boolean;
  total: number;
}

export interface BookedItem {
  id: string;
  name: string;
  /** What the whole booking costs, tax and add-ons included. */
  price: number;
  totalGst: number;
  gst: BookingTax;
  addOns: AddonSelection & { totalGst: number };
  coverPic?: Product['coverPic'];
  /** HTML. */
  shortDescription?: string;
  allowPayment: boolean;
  allowAddress: boolean;
  additionalInfo: Product['additionalInfo'] | null;
}

/** When a booking takes place. */
export interface BookedSlot {
  active: boolean;
  /** "DD-MM-YYYY" */
  date: string;
  /** In 24-hour times. */
  slot: { start: string; end: string };
  /** "Monday" to "Sunday". */
  day: string;
}

/** A booking that isn't written yet. */
export interface NewBooking {
  item: BookedItem;
  /** Null for what needs no date. */
  schedule: BookedSlot | null;
  /** The id is empty for the store's own services. */
  vendor: { id: string };
  user: { id: string; name: string; address: UserAddress | null };
  status: BookingStatus;
  /** `required` until the customer has tried to pay. */
  payment: { required?: boolean } & Partial<PaymentRecord>;
  /** With the customer's own input. */
  additionalInfo: Product['additionalInfo'] | null;
}

/** A booked service, `bookings/{id}`. */
export interface Booking extends NewBooking {
  id: string;

  // written by the store
  createdAt: Moment;
  /** The number that people use. */
  bookingId?: string;
  invoice?: { url?: string };
}

/** What the booking screen is opened with. */
export interface BookingSetup {
  /** Its price is that of the service alone. */
  item: Omit<BookedItem, 'totalGst' | 'gst' | 'addOns'> & {
    gst: Omit<BookingTax, 'total'>;
    addOns: AddonSelection;
  };
  vendor: { id: string };
  scheduleData?: BookingSchedule;
}

/** From where a booking comes to each status. What is completed or rejected stays so. */
const before: Record<BookingStatus, BookingStatus[]> = {
  pending: [],
  accepted: ['pending'],
  claimed: ['accepted'],
  completed: ['claimed'],
  rejected: ['pending', 'accepted', 'claimed'],
};

/** What the staff see of a booking when they act on it. */
export type SeenBooking = Pick<Booking, 'id' | 'status' | 'payment'>;

/** What to write when the staff take a booking to `status`; nothing when it stands there already. */
export function statusChange(
  seen: SeenBooking,
  now: SeenBooking,
  status: BookingStatus,
): { status: BookingStatus } | undefined {
  if (now.status === status) return undefined;
  // They decided on what their screen showed.
  if (now.status !== seen.status || !before[status].includes(now.status)) {
    throw new ChangedMeanwhileError();
  }
  return { status };
}

/** What is still to be received; of a divided payment the cash. */
export const isPaymentOpen = ({ partial, completed }: Booking['payment']): boolean =>
  partial ? partial.status !== 'completed' : !completed;

/** What to write, by the fields' paths, when the staff have received the money; nothing when somebody has noted it. */
export function paymentChange(now: SeenBooking): Record<string, unknown> | undefined {
  if (!isPaymentOpen(now.payment)) return undefined;
  if (now.status === 'rejected') throw new ChangedMeanwhileError();
  if (now.payment.partial) return { 'payment.partial.status': 'completed' };
  return {
    'payment.completed': true,
    'payment.status': 'completed',
    'payment.mode': now.payment.mode ?? 'cash',
  };
}

/** Whether its customer can pay it still. */
export const isPayable = ({ item, status, payment }: Booking): boolean =>
  item.allowPayment &&
  !payment.completed &&
  (status === 'pending' || (status === 'accepted' && payment.required === true));

/** What a booking costs with its add-ons, and the tax on both. */
export function getTotalAmount({ price, addOns, gst }: BookingSetup['item']) {
  const tax = (amount: number) =>
    gst.isExclusive ? (amount * gst.value) / 100 : taxInside(amount, gst.value);
  const addOnsGst = tax(addOns.totalPrice);
  const totalGst = tax(price) + addOnsGst;
  const totalAmount = price + addOns.totalPrice + (gst.isExclusive ? totalGst : 0);
  return { totalAmount, totalGst, addOnsGst };
}

/** A stored booking's price without its add-ons and the tax on top, and all that is due for it. */
export function bookingPrices({ item, payment }: Pick<Booking, 'item' | 'payment'>) {
  const onTop = item.gst.isExclusive ? item.totalGst : 0;
  return {
    item: item.price - onTop - (item.addOns.totalPrice || 0),
    total: item.price + (payment.extraChargeOnPayment?.charge || 0),
  };
}

/** Not so what a tampered phone has written in place of one. */
export function isWhole({ item, payment, schedule }: Partial<Booking>): boolean {
  const { start, end } = schedule?.slot ?? {};
  const hasTime = typeof start === 'string' && typeof end === 'string';
  return Boolean(item && payment && (!schedule || hasTime));
}
