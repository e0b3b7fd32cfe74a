import type { LineRecord, MessageRecord } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';

export type Author = NonNullable<MessageRecord['author']>;

/** A button under a message; `task` is what a tap opens. */
export interface MessageButton {
  txt: string;
  task: 'orderReview' | 'orderView' | 'productView' | 'cartView' | 'wishlistView';
}

export interface ChatMessage extends MessageRecord {
  /** By the store's clock, since phones' clocks differ. */
  createdAt: Moment;
  /** Whether the other side has seen it; null until then in what the store writes. */
  isRead: boolean | null;

  // pictures
  /** The server fills them in, one by one. */
  images?: StoredImage[] | null;
  imageCount?: number | null;

  // order notices
  /** Only in messages of the older kind. */
  products?: Pick<LineRecord, 'productId' | 'name' | 'quantity'>[];
  img?: StoredImage;
  /** Only with "PaymentMsg". */
  paymentMode?: string;
  /** Both only with "deliveryStarted". */
  agentId?: string;
  deliveryLatLng?: { lat: number; lng: number };

  // what its buttons lead to
  btns?: MessageButton[];
  orderDocId?: string;
}

/** A message that the store hasn't got yet. */
export type NewMessage = Omit<ChatMessage, 'createdAt'>;

/** A message as the conversation screens list it; without an id while it is on its way. */
export interface ChatEntry {
  id?: string;
  msgData: ChatMessage;
}

/** A text that somebody writes now. */
export const createTextMessage = (author: Author, message: string): NewMessage => ({
  type: 'txt',
  author,
  message,
  isRead: author === 'user' ? false : null,
  published: false,
});
