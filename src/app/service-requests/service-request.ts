import { type Moment, addDays, formatForRecord, noonOf } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { TimeSchedule } from '../delivery/delivery-settings';

/** A service that the store offers, `services/{id}`. */
export interface ServiceOffering {
  id: string;
  name: string;
  description: string;
  /** A request needs a photo. */
  imageMandatory: boolean;
  /** An empty record without a picture. */
  banner: Partial<StoredImage>;
  schedule: ServiceSchedule;
  /** The regions that offer it; none means that only a store without regions does. */
  regionId: string[];
  createdAt: Moment;
}

/** Whether and when customers choose a day and a time. */
export interface ServiceSchedule {
  active: boolean;
  /** A request needs a day, though never a time. */
  mandatory: boolean;
  /** Days are offered from tomorrow up to this many days ahead. */
  maxDays: number;
  /** English names of weekdays, Sunday first. */
  days: string[];
  timeSchedules: TimeSchedule[];
}

/** A customer's request for a service, `serviceRequests/{id}`. */
export interface ServiceRequest {
  id: string;
  serviceId: string;
  /** As it was when the customer asked for it. */
  serviceName: string;
  /** What the customer wants done. */
  response: string;
  responseAt: Moment;
  status: 'Pending' | 'Completed';
  /** The server enters the photos once they are uploaded. */
  attachments: Partial<StoredImage>[];
  /** Of `date` only the day counts. */
  schedule: { date: Moment | null; time: TimeSchedule | null };
  userId: string;
  userName: string;
  userPhone: string;
}

/** What the form of a request hands over; the customer is added on the way. */
export type NewServiceRequest = Omit<ServiceRequest, 'id' | 'userId' | 'userName' | 'userPhone'>;

export interface RequestPhoto {
  /** A data URL. */
  url: string;
  /** An earlier try has stored it. */
  isSent?: boolean;
}

export const noSchedule: ServiceSchedule = {
  active: false,
  mandatory: false,
  maxDays: 7,
  days: [],
  timeSchedules: [],
};

/** Keeps a slip of the hand in `maxDays` from filling a phone with days. */
const furthestDay = 365;

/** The days that a customer can choose from, at the present time of day. */
export const selectableDays = ({ maxDays, days }: ServiceSchedule, now: Date): Date[] =>
  Array.from({ length: Math.min(maxDays, furthestDay) }, (_, day) =>
    addDays(noonOf(now), day + 1),
  ).filter((day) => days.includes(formatForRecord(day, 'dddd')));

/** For the customers' screens. */
export const serviceBanner = ({ banner }: Pick<ServiceOffering, 'banner'>): string =>
  banner?.mob || banner?.url || 'assets/img/service-default-banner.png';
