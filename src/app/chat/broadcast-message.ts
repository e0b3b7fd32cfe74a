import { type Moment, toDate } from '../core/language/dates';

/** What the store tells all customers at once, `broadcast/{id}`; the server puts it into every conversation. */
export interface BroadcastMessage {
  type: 'broadcast';
  author: 'admin';
  /** Heads the push notice. */
  title: string;
  /** May be empty when there are pictures. */
  message: string | null;
  createdAt: Moment;
  images: { url: string }[];
  isRead: false;
}

const hour = 3_600_000;

/** How many hours the store has to wait before it may broadcast again; 0 when it may. `limit` is the store's setting. */
export function hoursToNextBroadcast(
  newest: Pick<BroadcastMessage, 'createdAt'> | undefined,
  limit: number | undefined,
  now = new Date(),
): number {
  const last = toDate(newest?.createdAt);
  if (!last) return 0;
  return Math.max(0, (limit || 24) - (now.getTime() - last.getTime()) / hour);
}
