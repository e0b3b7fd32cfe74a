import { type DateLike, toDate } from '../core/language/dates';

/** A message from the store to all customers, `broadcast/{id}`. The server copies it into every chat. */
export interface BroadcastMessage {
  type: 'broadcast';
  author: 'admin';
  /** The title of the push notification. */
  title: string;
  /** Can be empty if there are pictures. */
  message: string | null;
  createdAt: DateLike;
  images: { url: string }[];
  isRead: false;
}

const hour = 3_600_000;

/**
 * Returns how many hours the staff have to wait before the next broadcast; 0 if they can send it now. `limit` is the store's
 * setting; 24 if it isn't set.
 */
export function hoursToNextBroadcast(
  lastBroadcast: Pick<BroadcastMessage, 'createdAt'> | undefined,
  limit: number | undefined,
  now = new Date(),
): number {
  const lastDate = toDate(lastBroadcast?.createdAt);
  if (!lastDate) return 0;
  return Math.max(0, (limit || 24) - (now.getTime() - lastDate.getTime()) / hour);
}
