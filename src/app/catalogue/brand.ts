import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

/** A brand, `brands/{id}`. */
export interface Brand {
  id: string;
  name: string;
  /** Customers see it. */
  status: boolean;
  /** The regions that offer it. */
  regionId: string[];
  /** HTML at the head of its listing. */
  description: string;
  /** The store's own order, newest first. */
  sortedAt: Moment;
  /** Empty without a picture, and until the store has made the small copies of a new one. */
  image: Partial<StoredImage>;
  /** Above its listing. */
  banner: Partial<StoredImage>;
}
