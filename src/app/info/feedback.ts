import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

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
