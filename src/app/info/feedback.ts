import type { Moment } from '../core/dates';
import type { StoredImage } from '../core/image-upload';

/** What a customer tells the store, `feedbacks/{id}`. */
export interface Feedback {
  description: string;
  /** The store adds the small copies. */
  images?: Partial<StoredImage>[];
  userName: string;
  userPhone: string;
  userId: string;
  createdAt: Moment;
}
