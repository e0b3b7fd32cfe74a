import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from '../page-records/banner-link';

/** An offer on the offers tab, `offers/{id}`. */
export interface Offer {
  id: string;
  name: string;
  /** Contains HTML. */
  description: string;
  images: StoredImage[];
  /** Position in the list, which is sorted by this date, newest first. */
  sortedAt: DateLike;
  /** What a tap on the offer opens. */
  link?: { link: BannerLink };
}

/** For a new offer, `sortedAt` is included. */
export type EditedOffer = Pick<Offer, 'name' | 'description' | 'images'> & Partial<Offer>;
