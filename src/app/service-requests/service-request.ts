import type { Moment } from '../core/dates';
import type { StoredImage } from '../core/image-upload';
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
  /** The regions that offer it; none means all. */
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
