import { notificationText } from '../../../common/order-notice.ts';
import type { ThreadRecord } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';
import type { ChatMessage, NewMessage } from './chat-message';

export type ChatThread = ThreadRecord<Moment>;

/** A conversation as the store's inbox lists it; the id is the customer's. */
export type InboxEntry = ChatThread & { id: string };

/**
 * The counter that a message raises. An open conversation sets it back at once; who has one open doesn't count, since a
 * browser that is closed can't say that it has left.
 */
export const unreadCounter = ({ author }: Pick<ChatMessage, 'author'>) =>
  author === 'user' ? 'unreadMsgs' : 'unreadAdminMsgs';

/** Whether the other side has the conversation open. Only "false" is away: a thread that doesn't say counts as open. */
export const isConversationOpen = (
  { author }: Pick<ChatMessage, 'author'>,
  { adminActive, userActive }: Pick<ChatThread, 'adminActive' | 'userActive'>,
): boolean => (author === 'user' ? adminActive : userActive) !== false;

/** Stands in the record of every conversation whose newest message is a picture. */
export const PICTURE_PREVIEW = 'Uploaded an image, click here to see details.';

/** The inbox shows a line of it, and the conversation's record has little room. */
const longestPreview = 1000;

/** What the inbox shows of the newest message. */
export function messagePreview({ type, status, orderId, message }: NewMessage): string {
  if (type === 'image') return PICTURE_PREVIEW;
  if (type === 'order') return notificationText(orderId, status);
  return (message ?? '').slice(0, longestPreview);
}
