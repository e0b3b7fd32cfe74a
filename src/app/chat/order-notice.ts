import type { NewMessage } from './chat-message';

/** What a phone tells of an order in its customer's conversation. The store tells all else itself. */
export const orderNotice = (
  status: 'PaymentMsg' | 'PaymentRequest',
  orderId: number,
  author: 'admin' | 'user' = 'admin',
): NewMessage => ({ type: 'order', status, orderId, author, isRead: true, published: true });
