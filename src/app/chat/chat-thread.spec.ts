import { readNotice } from '../../../common/order-notice.ts';
import { type Author, type ChatMessage, createTextMessage } from './chat-message';
import { isConversationOpen, messagePreview, unreadCounter } from './chat-thread';

it.each<[string, Author | undefined, object, string, boolean]>([
  ['the store is away', 'user', { adminActive: false, userActive: true }, 'unreadMsgs', false],
  ['the store reads along', 'user', { adminActive: true, userActive: false }, 'unreadMsgs', true],
  ['nobody has said where the store is', 'user', { userActive: false }, 'unreadMsgs', true],
  ['the customer is away', 'admin', { userActive: false }, 'unreadAdminMsgs', false],
  ['the customer reads along', 'admin', { userActive: true }, 'unreadAdminMsgs', true],
  [
    'a broadcast finds the customer away',
    undefined,
    { userActive: false },
    'unreadAdminMsgs',
    false,
  ],
])('counts each message, and knows who sees it: %s', (_case, author, thread, counter, seen) => {
  expect(unreadCounter({ author })).toBe(counter);
  expect(isConversationOpen({ author }, thread)).toBe(seen);
});

it.each<[Partial<ChatMessage>, string]>([
  [{ type: 'txt', message: 'Hello' }, 'Hello'],
  [{ type: 'order', orderId: 1042, status: 'Delivered' }, 'Order 1042: Delivered'],
  [{ type: 'order', orderId: 1042, status: 'PaymentMsg' }, 'Order 1042: Paid'],
  [
    { type: 'image', message: null, imageCount: 2 },
    'Uploaded an image, click here to see details.',
  ],
])('shows %o in the inbox', (message, preview) => {
  expect(messagePreview({ ...createTextMessage('user', ''), ...message })).toBe(preview);
});

it.each([
  ['Order 1042: Delivered', { orderId: '1042', status: 'Delivered' }],
  ['Order 1042: On its way', { orderId: '1042', status: 'deliveryStarted' }],
  // As older records have it.
  ['Order 1042: on its way', { orderId: '1042', status: 'deliveryStarted' }],
  ['Order 1042: where is it?', undefined],
])('knows what "%s" tells of an order', (line, notice) => {
  expect(readNotice(line)).toEqual(notice);
});
