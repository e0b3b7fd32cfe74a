import type {
  BookedItem,
  BookedSlot,
  BookingRecord,
  ScheduleDay,
} from '../../../common/records.ts';
import type { PriceListEntry } from '../catalogue/price-list-entry';
import type { ProductWithId } from '../catalogue/product';
import type { DateLike } from '../core/language/dates';

/** A date and time that a customer has booked for a product. */
export interface Appointment extends BookingRecord<DateLike> {
  id: string;
  schedule: BookedSlot;
  status: 'accepted' | 'rejected';
  /** The number that customers and staff see. */
  appointmentId?: string;
}

/** The inputs of the dialog in which an appointment is booked. */
export interface AppointmentDialogInputs {
  item: BookedItem;
  maxDays: number;
  schedules: ScheduleDay[];
}

/** Prepares the dialog for a product, or for one of its variants, each of which has its own price and time slots. */
export function createAppointmentDialogInputs(
  product: ProductWithId,
  row?: PriceListEntry,
): AppointmentDialogInputs {
  const { id, prodName: name, coverPic, prodPrice, discountedPrice } = product;
  const { single, variant = [] } = product.appointment?.schedules ?? {};
  const weekSchedule = row ? variant.find((entry) => entry.name === row.weight) : single;
  const price = (row ? (row.discountedPrice ?? row.price) : (discountedPrice ?? prodPrice)) ?? 0;
  return {
    item: { id, name, price, coverPic, ...(row && { variant: row.weight }) },
    maxDays: weekSchedule?.maxDays ?? 0,
    schedules: weekSchedule?.schedules ?? [],
  };
}
