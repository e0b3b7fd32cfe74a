import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

/** A customer's feedback, `feedbacks/{id}`. */
export interface Feedback {
  description: string;
  /** The server adds the thumbnails later. */
  images?: Partial<StoredImage>[];
  userName: string;
  userPhone: string;
  userId: string;
  createdAt: DateLike;
}
