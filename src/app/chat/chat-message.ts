import type { OrderStatus } from '../../../common/order-status.ts';
import type { LineRecord } from '../../../common/records.ts';
import type { Moment } from '../core/dates';
import type { StoredImage } from '../core/image-upload';

/** "user" is the customer; everybody who speaks for the store is "admin". */
export type Author = 'user' | 'admin';

/** A button under a message; `task` is what a tap opens. */
export interface MessageButton {
  txt: string;
  task: 'orderReview' | 'orderView' | 'productView' | 'cartView' | 'wishlistView';
}

/** A message of a customer's conversation with the store, `chats/{uid}/messages/{id}`. */
export interface ChatMessage {
  type: 'txt' | 'image' | 'order' | 'broadcast';
  /** Not given in a broadcast, which is the store's. */
  author?: Author;
  /** By the store's clock, since phones' clocks differ. */
  createdAt: Moment;
  /** Whether the other side has seen it; null until then in what the store writes. */
  isRead: boolean | null;
  /** The server has taken it up; pictures can be shown from then on. */
  published: boolean;
  /** Of a text or a broadcast. */
  message?: string | null;
  /** Of a broadcast. */
  title?: string;

  // pictures
  /** The server fills them in, one by one. */
  images?: StoredImage[] | null;
  imageCount?: number | null;

  // order notices
  /** "Completed" only in messages of the older kind, which list the ordered lines themselves. */
  status?: OrderStatus | 'Completed' | 'PaymentMsg' | 'PaymentRequest' | 'deliveryStarted';
  /** The visible order number; in messages of the older kind, the id of the customer's own order record. */
  orderId?: number | string;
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
  productId?: string;
}

/** A message that the store hasn't got yet. */
export type NewMessage = Omit<ChatMessage, 'createdAt'>;

/** A message as the conversation screens list it; without an id while it is on its way. */
export interface ChatEntry {
  id?: string;
  msgData: ChatMessage;
}

/** A text that somebody writes now. */
export const textMessage = (author: Author, message: string): NewMessage => ({
  type: 'txt',
  author,
  message,
  isRead: author === 'user' ? false : null,
  published: false,
});
