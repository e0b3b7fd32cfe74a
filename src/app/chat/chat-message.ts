import type { LineRecord, MessageRecord } from '../../../common/records.ts';
import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

export type MessageAuthor = NonNullable<MessageRecord['author']>;

/** A button below a message. `task` is what it opens. */
export interface MessageButton {
  txt: string;
  task: 'orderReview' | 'orderView' | 'productView' | 'cartView' | 'wishlistView';
}

export interface ChatMessage extends MessageRecord {
  /** The server's time, since the clocks of phones differ. */
  createdAt: DateLike;
  /** Whether the other side has seen the message. Until then, it is null in messages that the staff have typed. */
  isRead: boolean | null;

  // pictures
  /** The server adds them one by one. */
  images?: StoredImage[] | null;
  imageCount?: number | null;

  // order updates
  /** Only in messages about legacy orders (`users/{uid}/orders`). */
  products?: Pick<LineRecord, 'productId' | 'name' | 'quantity'>[];
  img?: StoredImage;
  /** Only set if `status` is "PaymentMsg". */
  paymentMode?: string;
  /** This and `deliveryLatLng` are only set if `status` is "deliveryStarted". */
  agentId?: string;
  deliveryLatLng?: { lat: number; lng: number };

  // for the buttons
  btns?: MessageButton[];
  orderDocId?: string;
}

/** A message that hasn't been sent yet. */
export type NewMessage = Omit<ChatMessage, 'createdAt'>;

/** A message as the chat screens list it. It has no id while it is being sent. */
export interface MessageEntry {
  id?: string;
  msgData: ChatMessage;
}

/** Creates a text message that is ready to be sent. */
export const createTextMessage = (author: MessageAuthor, message: string): NewMessage => ({
  type: 'txt',
  author,
  message,
  isRead: author === 'user' ? false : null,
  published: false,
});
