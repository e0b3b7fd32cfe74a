import type { Order } from './order';
import { withoutUnavailable } from './order-records.service';

const cash: Order['payment'] = { completed: false, mode: 'cash', details: { amount: 350 } };

it.each<[string, boolean, Order['payment'], Record<string, number>]>([
  ['cash', false, cash, { totalAmountToPaid: 440, 'payment.details.amount': 290 }],
  ['cash without an amount', false, { ...cash, details: null }, { totalAmountToPaid: 440 }],
  ['not paid yet', true, { ...cash, mode: null }, { totalAmountToPaid: 440 }],
  ['paid while it was placed', true, { ...cash, mode: 'stripe', completed: true }, {}],
])('units that are missing lower what is left to pay: %s', (_, autoConfirmOrder, payment, left) => {
  const order = { autoConfirmOrder, payment, totalAmountToPaid: 500 } as Order;
  expect(withoutUnavailable(order, 60)).toEqual(left);
});
