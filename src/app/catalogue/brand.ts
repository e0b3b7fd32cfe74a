import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

/** A brand, `brands/{id}`. */
export interface Brand {
  id: string;
  name: string;
  /** Whether customers see the brand. */
  status: boolean;
  /** The regions in which the brand is offered. */
  regionId: string[];
  /** HTML that appears above the brand's products. */
  description: string;
  /** Determines the store's own sort order, newest first. */
  sortedAt: DateLike;
  /** Empty if there is no picture, or until the server has made the small copies of a new one. */
  image: Partial<StoredImage>;
  /** A picture above the brand's products. */
  banner: Partial<StoredImage>;
}
