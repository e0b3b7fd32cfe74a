import { type Order, type OrderPayment, isOrderPaymentOffered, statusLabel } from './order';

const unpaid: OrderPayment = { completed: false, mode: null, details: null };
const paid: OrderPayment = { completed: true, mode: 'stripe', details: {} };
const cash: OrderPayment = { completed: false, mode: 'cash', details: { amount: 50 } };

it.each<[string, Order['status'], boolean, OrderPayment, boolean, boolean]>([
  // name, status, whether it is paid while it is placed, payment, whether cash orders can be paid online, expected
  ['not confirmed yet', 'Pending', false, unpaid, true, false],
  ['confirmed', 'Confirmed', false, unpaid, true, true],
  ['left unpaid at checkout', 'Pending', true, unpaid, true, true],
  ['paid', 'Confirmed', false, paid, true, false],
  ['in cash', 'Dispatched', false, cash, true, true],
  ['in cash only', 'Dispatched', false, cash, false, false],
  [
    'in cash that the agent has received',
    'Dispatched',
    false,
    { ...cash, completed: true },
    true,
    false,
  ],
  [
    'paid completely from the wallet',
    'Confirmed',
    false,
    { ...cash, details: { amount: -5 } },
    true,
    false,
  ],
  ['delivered before it was paid', 'Delivered', false, { ...cash, isAssumed: true }, false, true],
  ['delivered, but to be paid in cash only', 'Delivered', false, cash, false, false],
  ['cancelled', 'Cancelled', true, unpaid, true, false],
])(
  'decides whether the customer can pay for an order: %s',
  (_, status, autoConfirmOrder, payment, payCashOnline, expected) => {
    const order = { status, autoConfirmOrder, payment } as Order;
    expect(isOrderPaymentOffered(order, payCashOnline)).toBe(expected);
  },
);

it.each([
  ['an order on its way', {}, 'Dispatched', 'SHARED.dispatched'],
  [
    'an order that the customer collects',
    { storePickupObj: { charges: 0 } },
    'Dispatched',
    'USER_ORDER_DETAILS.ready_to_pick_up',
  ],
  ['delivered products', {}, 'Delivered', 'SHARED.delivered'],
  ['a membership', { products: [{ orderType: 'membership' }] }, 'Delivered', 'BOOKING_ORDERS.paid'],
])('names the status of %s', (_, parts, status, label) => {
  const order = { products: [{ quantity: 1 }], ...parts } as Order;
  expect(statusLabel(order, status as Order['status'])).toBe(label);
});
