import type {
  BookedItem,
  BookedSlot,
  BookingRecord,
  ScheduleDay,
} from '../../../common/records.ts';
import type { PriceListEntry } from '../catalogue/price-list-entry';
import type { ProductWithId } from '../catalogue/product';
import type { Moment } from '../core/language/dates';

/** A date and a time for a product. */
export interface Appointment extends BookingRecord<Moment> {
  id: string;
  schedule: BookedSlot;
  status: 'accepted' | 'rejected';
  /** The number that people use. */
  appointmentId?: string;
}

/** What the appointment dialog is opened with. */
export interface AppointmentSetup {
  item: BookedItem;
  maxDays: number;
  schedules: ScheduleDay[];
}

/** Each row of a price list has its own price and its own times. */
export function createAppointmentSetup(
  product: ProductWithId,
  row?: PriceListEntry,
): AppointmentSetup {
  const { id, prodName: name, coverPic, prodPrice, discountedPrice } = product;
  const { single, variant = [] } = product.appointment?.schedules ?? {};
  const week = row ? variant.find((entry) => entry.name === row.weight) : single;
  const price = (row ? (row.discountedPrice ?? row.price) : (discountedPrice ?? prodPrice)) ?? 0;
  return {
    item: { id, name, price, coverPic, ...(row && { variant: row.weight }) },
    maxDays: week?.maxDays ?? 0,
    schedules: week?.schedules ?? [],
  };
}
