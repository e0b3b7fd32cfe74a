import { parseNotificationText } from '../../../common/order-notification.ts';
import { type ChatMessage, type MessageAuthor, createTextMessage } from './chat-message';
import { isRecipientReading, messagePreview, unreadCounterField } from './chat-thread';

it.each<[string, MessageAuthor | undefined, object, string, boolean]>([
  ['the store is away', 'user', { adminActive: false, userActive: true }, 'unreadMsgs', false],
  [
    'the store has the chat open',
    'user',
    { adminActive: true, userActive: false },
    'unreadMsgs',
    true,
  ],
  [
    'the chat does not say whether the store has it open',
    'user',
    { userActive: false },
    'unreadMsgs',
    true,
  ],
  ['the customer is away', 'admin', { userActive: false }, 'unreadAdminMsgs', false],
  ['the customer has the chat open', 'admin', { userActive: true }, 'unreadAdminMsgs', true],
  [
    'a broadcast while the customer is away',
    undefined,
    { userActive: false },
    'unreadAdminMsgs',
    false,
  ],
])(
  'picks the unread counter, and returns whether the recipient has the chat open: %s',
  (_case, author, thread, counter, seen) => {
    expect(unreadCounterField({ author })).toBe(counter);
    expect(isRecipientReading({ author }, thread)).toBe(seen);
  },
);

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
  ['Order 1042: Ready to pick up', { orderId: '1042', status: 'readyToPickUp' }],
  ['Order 1042: where is it?', undefined],
])('recognises order updates among previews: "%s"', (line, notice) => {
  expect(parseNotificationText(line)).toEqual(notice);
});
