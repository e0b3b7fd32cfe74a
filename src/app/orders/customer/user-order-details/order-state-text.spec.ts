import { type Order, mustPayInApp } from '../../order';
import { describeOrderPayment, orderHeading } from './order-state-text';

const unpaid = { completed: false, mode: null, details: null };
const cash = { completed: false, mode: 'cash', details: { amount: 80 } };
const online = { completed: true, mode: 'stripe', details: {} };
const transfer = { completed: true, mode: 'upiManual', details: {} };
const pickup = { storePickupObj: { charges: 0 } };

/** Returns the heading and the notes on payment, as the last part of their labels' keys with the amount. */
function told(more: Partial<Order>): string[] {
  const products = [{ quantity: 1 }];
  const order = { products, totalAmountToPaid: 100, payment: unpaid, ...more } as Order;
  const [{ label, amount }, ...money] = [orderHeading(order), ...describeOrderPayment(order)];
  const word = (text: string) => text.split('.')[1]!;
  const heading = mustPayInApp(order) ? `${word(label)} ${amount}` : word(label);
  return [heading, ...money.map((one) => `${word(one.label)} ${one.amount}`)];
}

it.each<[string, Partial<Order>, string[]]>([
  ['new', { status: 'Pending' }, ['waits_for_store']],
  [
    'a quotation request without a price',
    { status: 'Pending', orderType: 'quotation', totalAmountToPaid: 0 },
    ['waits_for_price'],
  ],
  ['to be paid', { status: 'Confirmed' }, ['to_pay_msg 100']],
  ['sent before it is paid', { status: 'Dispatched' }, ['on_its_way 100', 'to_pay_msg 100']],
  ['paid', { status: 'Confirmed', payment: online }, ['confirmed', 'payment_is_successful 100']],
  [
    'paid, but lost an item afterwards',
    { status: 'Confirmed', payment: { ...online, returned: 20 } },
    ['confirmed', 'payment_is_successful 100', 'went_back_msg 20'],
  ],
  [
    'to be paid at the door',
    { status: 'Dispatched', payment: cash },
    ['on_its_way', 'pay_to_delivery_agent 80'],
  ],
  [
    'ready for pickup',
    { ...pickup, status: 'Dispatched', payment: cash },
    ['ready_to_pick_up', 'pay_at_pickup 80'],
  ],
  [
    'delivered, but whose cash nobody has noted',
    { status: 'Delivered', payment: cash },
    ['delivered', 'not_noted_msg 80'],
  ],
  [
    'paid by a transfer that staff have to check',
    { status: 'Confirmed', payment: transfer },
    ['confirmed', 'your_transfer_msg 100'],
  ],
  [
    'cancelled after it was paid',
    { status: 'Cancelled', payment: { ...online, returned: 100 } },
    ['cancelled', 'went_back_msg 100'],
  ],
  ['cancelled before it was paid', { status: 'Cancelled', payment: cash }, ['cancelled']],
  [
    'returned with a partial refund',
    { status: 'Returned', payment: { ...online, returned: 30 } },
    ['returned', 'went_back_msg 30'],
  ],
  [
    'cancelled, while its agent still has the cash',
    {
      status: 'Cancelled',
      payment: { ...cash, completed: true },
      heldBack: { amount: 80, cash: 80, agentId: 'dev', paidWith: 'o1' },
    },
    ['cancelled', 'refund_after_cash_msg 80'],
  ],
])('shows the status and the payment of an order that is %s', (_, order, words) => {
  expect(told(order)).toEqual(words);
});
