import { type DateLike, addDays, formatDateForRecord, noonOf } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { TimeSchedule } from '../delivery/delivery-settings';

/** A service that the store offers, `services/{id}`. */
export interface ServiceOffering {
  id: string;
  name: string;
  description: string;
  /** Whether a request needs a photo. */
  imageMandatory: boolean;
  /** An empty object if there is no picture. */
  banner: Partial<StoredImage>;
  schedule: ServiceSchedule;
  /** Ids of the regions that offer the service. Without any, it is offered only if the store doesn't use regions. */
  regionId: string[];
  createdAt: DateLike;
}

/** Whether customers choose a day and a time slot, and which ones are offered. */
export interface ServiceSchedule {
  active: boolean;
  /** Whether customers have to choose a day. The time slot is always optional. */
  mandatory: boolean;
  /** Customers can choose from tomorrow up to this many days ahead. */
  maxDays: number;
  /** English names of weekdays, Sunday first. */
  days: string[];
  timeSchedules: TimeSchedule[];
}

/** A customer's request for a service, `serviceRequests/{id}`. */
export interface ServiceRequest {
  id: string;
  serviceId: string;
  /** The service's name at the time of the request. */
  serviceName: string;
  /** The customer's description of the work. */
  response: string;
  responseAt: DateLike;
  status: 'Pending' | 'Completed';
  /** The server adds the photos after they are uploaded. */
  attachments: Partial<StoredImage>[];
  /** Only the day of `date` matters, not its time. */
  schedule: { date: DateLike | null; time: TimeSchedule | null };
  userId: string;
  userName: string;
  userPhone: string;
}

/** The fields that the request form saves. `ServicesFeatureService` adds the customer's details. */
export type NewServiceRequest = Omit<ServiceRequest, 'id' | 'userId' | 'userName' | 'userPhone'>;

export interface RequestPhoto {
  /** A data URL. */
  url: string;
  /** Whether the photo was uploaded by an earlier try. */
  isSent?: boolean;
}

const noSchedule: ServiceSchedule = {
  active: false,
  mandatory: false,
  maxDays: 7,
  days: [],
  timeSchedules: [],
};

/** Returns the schedule of a service. Older services have none, or lack some of its fields. */
export const scheduleOf = (service?: { schedule?: Partial<ServiceSchedule> }): ServiceSchedule => ({
  ...noSchedule,
  ...service?.schedule,
});

/** Limits `maxDays`, so that a typing mistake can't fill the screen with thousands of days. */
const maxDaysAhead = 365;

/** Returns the days that a customer can choose, each as noon of that day. */
export const selectableDays = ({ maxDays, days }: ServiceSchedule, now: Date): Date[] =>
  Array.from({ length: Math.min(maxDays, maxDaysAhead) }, (_, day) =>
    addDays(noonOf(now), day + 1),
  ).filter((day) => days.includes(formatDateForRecord(day, 'dddd')));

/** Returns the picture for the customers' screens, or a default one. */
export const serviceBanner = ({ banner }: Pick<ServiceOffering, 'banner'>): string =>
  banner?.mob || banner?.url || 'assets/img/service-default-banner.png';
