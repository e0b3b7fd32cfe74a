// Chats, messages to all customers, feedback and help.
import { nameOf, phoneOf } from './people.ts';
import { orderNumberOf, orderRecords } from './orders.ts';
import { type Calendar, picture, type RecordsByPath } from './sample.ts';

export function chatRecords(calendar: Calendar): RecordsByPath {
  const today = new Date(calendar.now.getTime() - 30 * 60_000);
  const earlierTime = new Date(calendar.now.getTime() - 35 * 60_000);
  return {
    ...orderMessageRecords(calendar),
    ...meerasChatRecords(calendar),
    'chats/rahul': {
      name: nameOf('rahul'),
      userPhoneNo: phoneOf('rahul'),
      unreadMsgs: 2,
      unreadAdminMsgs: 0,
      totalMsgs: 3,
      adminActive: false,
      userActive: false,
      lastMessage: 'Twenty boxes would be enough.',
      lastMessageAt: today,
    },
    'chats/rahul/messages/1': createSampleMessage(
      'admin',
      'The new rice is here.',
      calendar.dateInDays(-5),
    ),
    'chats/rahul/messages/2': {
      ...createSampleMessage('user', 'Can you get me mangoes for Friday?', earlierTime),
      isRead: false,
    },
    'chats/rahul/messages/3': {
      ...createSampleMessage('user', 'Twenty boxes would be enough.', today),
      isRead: false,
    },
    ...legacyOrderRecords(calendar),
    'broadcast/holiday': {
      type: 'broadcast',
      title: 'Open on the holiday',
      message: 'We are open on the holiday too, from 9 am to 2 pm.',
      createdAt: calendar.dateInDays(-2),
      images: [],
      isRead: false,
      author: 'admin',
      published: null,
      mob: null,
      thumb: null,
      imageCount: null,
    },
    ...feedbackAndHelp(calendar),
  };
}

const createSampleMessage = (author: 'user' | 'admin', message: string, createdAt: Date) => ({
  type: 'txt',
  author,
  message,
  createdAt,
  isRead: true,
  published: true,
});

/** Returns the messages that the store, the agent and the customers posted about their orders. */
function orderMessageRecords(calendar: Calendar): RecordsByPath {
  const records: RecordsByPath = {};
  for (const [path, order] of Object.entries(orderRecords(calendar))) {
    const [collection, id = '', subcollection] = path.split('/');
    if (collection !== 'orders' || subcollection || order['orderType'] === 'quotation') continue;
    const timeline = order['timeline'] as Record<string, { time: Date }>;
    const customer = order['userId'] as string;
    for (const [status, { time }] of Object.entries(timeline)) {
      const message = status === 'Pending' ? `order-${id}` : `order-${id}-${status}`;
      records[`chats/${customer}/messages/${message}`] = createOrderMessage(
        calendar,
        id,
        status,
        time,
      );
    }
  }
  return records;
}

const createOrderMessage = (
  calendar: Calendar,
  order: string,
  status: string,
  createdAt: Date,
) => ({
  type: 'order',
  author: ['Pending', 'Cancelled', 'PaymentMsg'].includes(status) ? 'user' : 'admin',
  status,
  orderId: orderNumberOf(calendar, order),
  createdAt,
  isRead: true,
  published: true,
});

/** Returns Meera's chat, with a message of every kind. */
function meerasChatRecords(calendar: Calendar): RecordsByPath {
  const message = 'chats/meera/messages';
  const hours = (count: number) => new Date(calendar.now.getTime() - count * 3_600_000);
  return {
    'chats/meera': {
      name: nameOf('meera'),
      userPhoneNo: phoneOf('meera'),
      unreadMsgs: 0,
      unreadAdminMsgs: 1,
      totalMsgs: 8,
      adminActive: false,
      userActive: false,
      lastMessage: 'Yes, we keep one for you.',
      lastMessageAt: hours(1),
    },
    [`${message}/hello`]: createSampleMessage(
      'user',
      'Hello! Do you have the oak lamp in the shop?',
      calendar.dateInDays(-33),
    ),
    [`${message}/answer`]: createSampleMessage(
      'admin',
      'We do, on the first floor.',
      calendar.dateInDays(-33, 13),
    ),
    [`${message}/lamp`]: {
      ...createSampleMessage('admin', '', calendar.dateInDays(-33, 14)),
      type: 'image',
      message: null,
      images: [
        picture('chats/meera/messages/lamp/images/1.png', 'product-lamp'),
        picture('chats/meera/messages/lamp/images/2.png', 'product-lamp-lit'),
      ],
      imageCount: 2,
      mob: [],
      thumb: [],
    },
    [`${message}/paid`]: {
      ...createOrderMessage(calendar, 'rated', 'PaymentMsg', calendar.dateInDays(-30, 13)),
      paymentMode: 'razorpay',
    },
    [`${message}/returned`]: createOrderMessage(
      calendar,
      'returned',
      'Returned',
      calendar.dateInDays(-36, 0),
    ),
    [`${message}/review`]: {
      ...createSampleMessage('admin', 'How did you like your order?', calendar.dateInDays(-7)),
      btns: [
        { txt: 'Rate the order', task: 'orderReview' },
        { txt: 'View the order', task: 'orderView' },
      ],
      orderDocId: 'delivered',
      orderId: orderNumberOf(calendar, 'delivered'),
    },
    [`${message}/back-in-stock`]: {
      ...createSampleMessage('admin', 'Mangoes is back in stock.', calendar.dateInDays(-4)),
      btns: [{ txt: 'View product', task: 'productView' }],
      productId: 'mangoes',
    },
    [`${message}/started`]: {
      ...createOrderMessage(
        calendar,
        'dispatched',
        'deliveryStarted',
        calendar.dateInDays(-1, 12.1),
      ),
      agentId: 'dev',
      deliveryLatLng: { lat: 28.6289, lng: 77.2195 },
    },
    [`${message}/please-pay`]: createOrderMessage(
      calendar,
      'scheduled',
      'PaymentRequest',
      hours(2.5),
    ),
    [`${message}/question`]: createSampleMessage(
      'user',
      'Can you keep a lamp for my sister?',
      hours(1.5),
    ),
    [`${message}/kept`]: {
      ...createSampleMessage('admin', 'Yes, we keep one for you.', hours(1)),
      isRead: null,
    },
  };
}

/** Returns Rahul's legacy order, which has no number. */
function legacyOrderRecords(calendar: Calendar): RecordsByPath {
  const products = [
    { productId: 'mangoes', name: 'Mangoes', quantity: 12 },
    { productId: 'assam-tea', name: 'Assam tea', quantity: 2 },
  ];
  return {
    'users/rahul/orders/first': { status: 'Pending', products },
    'chats/rahul/messages/first': {
      type: 'order',
      author: 'user',
      status: 'Pending',
      orderId: 'first',
      createdAt: calendar.dateInDays(-20),
      isRead: true,
      published: true,
      products,
    },
  };
}

function feedbackAndHelp(calendar: Calendar): RecordsByPath {
  return {
    'feedbacks/bags': {
      description: 'Please use paper bags. The last one came in plastic.',
      images: [picture('feedbacks/bags/images/1.png', 'product-tomatoes')],
      userName: nameOf('meera'),
      userPhone: phoneOf('meera'),
      userId: 'meera',
      createdAt: calendar.dateInDays(-6),
    },
    'feedbacks/thanks': {
      description: 'The new app is quick. Well done!',
      images: [],
      userName: nameOf('rahul'),
      userPhone: phoneOf('rahul'),
      userId: 'rahul',
      createdAt: calendar.dateInDays(-2),
    },
    'help/orders': { order: 1, title: 'Confirm and dispatch an order', videoId: 'aqz-KE-bpKQ' },
    'help/products': { order: 2, title: 'Add a product', videoId: 'aqz-KE-bpKQ' },
    'help/delivery': { order: 3, title: 'Set up delivery times', videoId: 'aqz-KE-bpKQ' },
  };
}
