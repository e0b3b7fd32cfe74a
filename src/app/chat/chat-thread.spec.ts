import { type Author, type ChatMessage, textMessage } from './chat-message';
import { previewOf, unreadCounter } from './chat-thread';

it.each<[string, Author | undefined, object, string | undefined]>([
  ['the store is away', 'user', { adminActive: false, userActive: true }, 'unreadMsgs'],
  ['the store reads along', 'user', { adminActive: true, userActive: false }, undefined],
  ['nobody has said where the store is', 'user', { userActive: false }, undefined],
  ['the customer is away', 'admin', { userActive: false, adminActive: true }, 'unreadAdminMsgs'],
  ['the customer reads along', 'admin', { userActive: true, adminActive: false }, undefined],
  ['a broadcast finds the customer away', undefined, { userActive: false }, 'unreadAdminMsgs'],
])('counts a message as unread or not: %s', (_case, author, thread, counter) => {
  expect(unreadCounter({ author }, thread)).toBe(counter);
});

it.each<[Partial<ChatMessage>, string]>([
  [{ type: 'txt', message: 'Hello' }, 'Hello'],
  [{ type: 'order', orderId: 1042, status: 'Delivered' }, 'Order 1042: Delivered'],
  [{ type: 'order', orderId: 1042, status: 'PaymentMsg' }, 'Order 1042: paid'],
  [
    { type: 'image', message: null, imageCount: 2 },
    'Uploaded an image, click here to see details.',
  ],
])('shows %o in the inbox', (message, preview) => {
  expect(previewOf({ ...textMessage('user', ''), ...message })).toBe(preview);
});
