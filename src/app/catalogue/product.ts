import type { Duration } from '../../../common/booking.ts';
import type { ProductRecord } from '../../../common/records.ts';
import type { Moment } from '../core/dates';
import type { StoredImage } from '../core/image-upload';
import type { PriceListEntry } from './price-list-entry';

/** A product's colour; a swatch shows its picture, else its colour value. */
export interface ProductColor {
  name?: string;
  code?: string;
  image?: string;
}

/** A slot of a weekday, in 24-hour times. */
export interface ScheduleSlot {
  start: string;
  end: string;
  /** How many bookings it takes on one date; none when absent. */
  slotLimit?: number;
}

export interface ScheduleDay {
  /** "Monday" to "Sunday". */
  day: string;
  active: boolean;
  schedule: ScheduleSlot[];
}

/** When something can be booked: its weekdays, for so many days from today. */
export interface WeekSchedule {
  maxDays: number;
  schedules: ScheduleDay[];
}

/** The slots of a "booking" product. */
export interface BookingSchedule extends WeekSchedule {
  /** Without it a booking has no date. */
  active?: boolean;
  /** How long a booking lasts. */
  duration?: Duration;
}

/** The slots of an "appointment" product, or of each row of its price list. */
export interface AppointmentSchedule {
  single?: WeekSchedule;
  variant?: (WeekSchedule & { name: string })[];
}

/** What the app's screens need of a product beside its shared record. The editor writes it; the store adds the small pictures. */
export interface Product extends ProductRecord {
  /** The name in lower case. */
  nameToSearch?: string;
  /** HTML. */
  prodDesc?: string;
  prodShortDesc?: string;
  searchKeywords?: string[];
  /** Per cent off, the largest of a price list. */
  discount?: number;
  /** What the store pays. */
  purchasePrice?: number | null;
  stockAttributes?: { expiryDate?: Moment; manufacturedDate?: Moment; shelfLife?: string };

  // variants and colours
  priceList?: PriceListEntry[];
  /** The details screen shows one group of rows at a time. */
  variantGroups?: { groups: { name?: string; variants: string[] }[] };
  color?: ProductColor;
  /** Its other colours, each a record below it. */
  options?: { optionId: string; color?: ProductColor; coverPic?: string }[];
  /** "child" for such an option, whose product is `parentId`. */
  ptype?: string;
  parentId?: string;

  // where it is listed, and what it is
  /** The chosen values of each filter, by its name. */
  filters?: Record<string, string[]>;
  vendorName?: string;
  /** The mark `assets/img/{foodType}.jpg`. */
  foodType?: string;
  additionalInfo?: {
    link?: { type: string; value: string; name: string };
    sizeChart?: { img: Partial<StoredImage>; name: string };
    customInput?: { active?: boolean; label: string; required?: boolean; value?: string };
  };
  bundleProducts?: {
    active?: boolean;
    title?: string;
    products?: { id: string }[];
    /** 0 means no limit. */
    maxProducts?: number;
  };
  appointment?: { schedules?: AppointmentSchedule };
  scheduleData?: BookingSchedule;
  /** A booking is paid in the app. */
  allowPayment?: boolean;
  /** A booking asks for the customer's address. */
  allowAddress?: boolean;
  dynamicLink?: string;
  rating?: { totalRatings?: number; average?: number };

  // state, times and pictures
  /** For a vendor's product: the store lets it be sold. */
  approved?: boolean;
  createdAt?: Moment;
  updatedAt?: Moment;
  /** The store's own order, newest first. */
  sortedAt?: Moment;
  images?: (StoredImage & { imageId?: string })[];
}

/** A product as lists hold it. */
export type ProductWithId = Product & { id: string };

/** A product as the staff's lists and pickers hold it. */
export interface ProductEntry {
  id: string;
  data: Product;
}
