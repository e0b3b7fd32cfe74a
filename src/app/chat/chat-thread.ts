import { notificationText } from '../../../common/order-notification.ts';
import type { ChatRecord } from '../../../common/records.ts';
import type { DateLike } from '../core/language/dates';
import type { ChatMessage, NewMessage } from './chat-message';

export type ChatThread = ChatRecord<DateLike>;

/** A chat in the staff's list. Its id is the customer's. */
export type InboxEntry = ChatThread & { id: string };

/**
 * Returns the unread counter that a new message increments. It goes up even if the recipient has the chat open, because a closed
 * browser can't report that it has left. An open chat resets it at once.
 */
export const unreadCounterField = ({ author }: Pick<ChatMessage, 'author'>) =>
  author === 'user' ? 'unreadMsgs' : 'unreadAdminMsgs';

/** Whether the recipient has the chat open. Assumes so if the chat's record doesn't say. */
export const isRecipientReading = (
  { author }: Pick<ChatMessage, 'author'>,
  { adminActive, userActive }: Pick<ChatThread, 'adminActive' | 'userActive'>,
): boolean => (author === 'user' ? adminActive : userActive) !== false;

/** The stored preview of a chat whose latest message is a picture. */
export const PICTURE_PREVIEW_TEXT = 'Uploaded an image, click here to see details.';

/** The longest stored preview, in characters. The list of chats only shows one line of it. */
const maxPreviewLength = 1000;

/** Returns the preview of a message for the list of chats. */
export function messagePreview({ type, status, orderId, message }: NewMessage): string {
  if (type === 'image') return PICTURE_PREVIEW_TEXT;
  if (type === 'order') return notificationText(orderId, status);
  return (message ?? '').slice(0, maxPreviewLength);
}
