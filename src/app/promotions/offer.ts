import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from '../page-records/banner-link';

/** A promotion of the offers tab, `offers/{id}`. */
export interface Offer {
  id: string;
  name: string;
  /** HTML. */
  description: string;
  images: StoredImage[];
  /** The store's own order, newest first. */
  sortedAt: Moment;
  /** Where a tap leads. */
  link?: { link: BannerLink };
}

/** A new one comes with its place in the order. */
export type EditedOffer = Pick<Offer, 'name' | 'description' | 'images'> & Partial<Offer>;
