// Chats, messages to all customers, feedback and help.
import { nameOf, phoneOf } from './people.ts';
import { numberOf, orderRecords } from './orders.ts';
import { type Calendar, picture, type Records } from './sample.ts';

export function chatRecords(calendar: Calendar): Records {
  const today = new Date(calendar.now.getTime() - 30 * 60_000);
  const earlier = new Date(calendar.now.getTime() - 35 * 60_000);
  return {
    ...notices(calendar),
    ...meera(calendar),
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
    'chats/rahul/messages/1': said('admin', 'The new rice is here.', calendar.day(-5)),
    'chats/rahul/messages/2': {
      ...said('user', 'Can you get me mangoes for Friday?', earlier),
      isRead: false,
    },
    'chats/rahul/messages/3': {
      ...said('user', 'Twenty boxes would be enough.', today),
      isRead: false,
    },
    ...olderOrder(calendar),
    'broadcast/holiday': {
      type: 'broadcast',
      title: 'Open on the holiday',
      message: 'We are open on the holiday too, from 9 am to 2 pm.',
      createdAt: calendar.day(-1),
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

const said = (author: 'user' | 'admin', message: string, createdAt: Date) => ({
  type: 'txt',
  author,
  message,
  createdAt,
  isRead: true,
  published: true,
});

/** Returns the messages that the store, the agent and the customers posted about their orders. */
function notices(calendar: Calendar): Records {
  const records: Records = {};
  for (const [path, order] of Object.entries(orderRecords(calendar))) {
    const [collection, id = '', below] = path.split('/');
    if (collection !== 'orders' || below || order['orderType'] === 'quotation') continue;
    const timeline = order['timeline'] as Record<string, { time: Date }>;
    const customer = order['userId'] as string;
    for (const [status, { time }] of Object.entries(timeline)) {
      const message = status === 'Pending' ? `order-${id}` : `order-${id}-${status}`;
      records[`chats/${customer}/messages/${message}`] = notice(calendar, id, status, time);
    }
  }
  return records;
}

const notice = (calendar: Calendar, order: string, status: string, createdAt: Date) => ({
  type: 'order',
  author: ['Pending', 'Cancelled', 'PaymentMsg'].includes(status) ? 'user' : 'admin',
  status,
  orderId: numberOf(calendar, order),
  createdAt,
  isRead: true,
  published: true,
});

/** Returns Meera's chat, with a message of every kind. */
function meera(calendar: Calendar): Records {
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
    [`${message}/hello`]: said(
      'user',
      'Hello! Do you have the oak lamp in the shop?',
      calendar.day(-33),
    ),
    [`${message}/answer`]: said('admin', 'We do, on the first floor.', calendar.day(-33, 13)),
    [`${message}/lamp`]: {
      ...said('admin', '', calendar.day(-33, 14)),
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
      ...notice(calendar, 'rated', 'PaymentMsg', calendar.day(-30, 13)),
      paymentMode: 'razorpay',
    },
    [`${message}/returned`]: notice(calendar, 'returned', 'Returned', calendar.day(-36, 0)),
    [`${message}/review`]: {
      ...said('admin', 'How did you like your order?', calendar.day(-7)),
      btns: [
        { txt: 'Rate the order', task: 'orderReview' },
        { txt: 'View the order', task: 'orderView' },
      ],
      orderDocId: 'delivered',
      orderId: numberOf(calendar, 'delivered'),
    },
    [`${message}/back-in-stock`]: {
      ...said('admin', 'Mangoes is back in stock.', calendar.day(-4)),
      btns: [{ txt: 'View product', task: 'productView' }],
      productId: 'mangoes',
    },
    [`${message}/started`]: {
      ...notice(calendar, 'dispatched', 'deliveryStarted', calendar.day(-1, 12.1)),
      agentId: 'dev',
      deliveryLatLng: { lat: 28.6289, lng: 77.2195 },
    },
    [`${message}/please-pay`]: notice(calendar, 'scheduled', 'PaymentRequest', hours(2.5)),
    [`${message}/question`]: said('user', 'Can you keep a lamp for my sister?', hours(1.5)),
    [`${message}/kept`]: { ...said('admin', 'Yes, we keep one for you.', hours(1)), isRead: null },
  };
}

/** Returns Rahul's legacy order, which has no number. */
function olderOrder(calendar: Calendar): Records {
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
      createdAt: calendar.day(-20),
      isRead: true,
      published: true,
      products,
    },
  };
}

function feedbackAndHelp(calendar: Calendar): Records {
  return {
    'feedbacks/bags': {
      description: 'Please use paper bags. The last one came in plastic.',
      images: [picture('feedbacks/bags/images/1.png', 'product-tomatoes')],
      userName: nameOf('meera'),
      userPhone: phoneOf('meera'),
      userId: 'meera',
      createdAt: calendar.day(-6),
    },
    'feedbacks/thanks': {
      description: 'The new app is quick. Well done!',
      images: [],
      userName: nameOf('rahul'),
      userPhone: phoneOf('rahul'),
      userId: 'rahul',
      createdAt: calendar.day(-2),
    },
    'help/orders': { order: 1, title: 'Confirm and dispatch an order', videoId: 'aqz-KE-bpKQ' },
    'help/products': { order: 2, title: 'Add a product', videoId: 'aqz-KE-bpKQ' },
    'help/delivery': { order: 3, title: 'Set up delivery times', videoId: 'aqz-KE-bpKQ' },
  };
}
