import type { PriceListEntry } from '../catalogue/price-list-entry';
import type { Product, ProductWithId, ScheduleDay } from '../catalogue/product';
import type { Moment } from '../core/dates';
import type { BookedSlot } from './booking';

export interface AppointmentItem {
  id: string;
  name: string;
  price: number;
  coverPic?: Product['coverPic'];
  /** The `weight` of the booked row, for a product with a price list. */
  variant?: string;
}

/** A date and a time for a product, `appointments/{id}`. The store writes it. */
export interface Appointment {
  id: string;
  item: AppointmentItem;
  schedule: BookedSlot;
  user: { id: string; name: string };
  status: 'accepted' | 'rejected';
  createdAt: Moment;
  /** The number that people use. */
  appointmentId?: string;
}

/** What the appointment dialog is opened with. */
export interface AppointmentSetup {
  item: AppointmentItem;
  maxDays: number;
  schedules: ScheduleDay[];
}

/** Each row of a price list has its own price and its own times. */
export function appointmentSetup(product: ProductWithId, row?: PriceListEntry): AppointmentSetup {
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
