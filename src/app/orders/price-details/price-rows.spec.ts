import type { Order } from '../order';
import { type PriceLabelSection, createPriceRows } from './price-rows';

const plain = {
  totalMrp: 590,
  defaultGst: 95,
  deliveryGstObj: { total: 5 },
  delivery: 0,
  totalAmountToPaid: 500,
  autoConfirmOrder: false,
  payment: { completed: false, mode: null, details: null },
} as unknown as Order;
const paid: Order['payment'] = { completed: true, mode: 'razorpay', details: {} };
const fromWallet = { walletAmount: 100, cashbackAmount: 50 };
const split = {
  status: true,
  cod: 200,
  online: { amount: 300, completed: true },
};

/** Returns the rows below the list price and the tax, as short texts. */
const shown = (order: Partial<Order>, section: PriceLabelSection) =>
  createPriceRows({ ...plain, ...order }, section, 'GST')
    .slice(2)
    .map(({ title, amount }) => {
      const name = 'name' in title ? title.name : title.label.split('.')[1];
      return `${name} ${amount ?? 'free'}`;
    });

it('shows the list price without tax, and the tax in a row of its own', () => {
  const [goods, tax] = createPriceRows(plain, 'ORDER_PAYMENT', 'VAT');
  expect([goods?.amount, tax?.title, tax?.amount]).toEqual([500, { name: 'VAT' }, 90]);
});

it('has no row for a tax of less than a cent, which is left if a coupon pays for all products', () => {
  const taxes = { defaultGst: 3.0009763, deliveryGstObj: { value: 5, total: 3 } };
  const rows = createPriceRows({ ...plain, ...taxes }, 'ORDER_PAYMENT', 'GST');
  expect(rows.map(({ amount }) => amount)).toEqual([590, undefined, 500]);
});

it.each<[string, PriceLabelSection, Partial<Order>, string[]]>([
  ['free delivery', 'ORDER_DETAILS', {}, ['delivery free', 'total_amount 500']],
  [
    'pickup without a charge',
    'ORDER_DETAILS',
    { storePickupObj: { charges: 0 }, delivery: 40 },
    ['store_pickup_charges 0', 'total_amount 500'],
  ],
  [
    'wallet money that was chosen but not deducted',
    'ORDER_PAYMENT',
    fromWallet,
    ['delivery free', 'total_amount 350'],
  ],
  [
    'wallet money that was deducted',
    'ORDER_PAYMENT',
    { ...fromWallet, walletDeducted: true },
    ['delivery free', 'wallet_amount -100', 'cashback_used -50', 'total_amount 350'],
  ],
  [
    'wallet money at checkout, which has a section of its own',
    'AUTO_CONFIRM_PAYMENT',
    { ...fromWallet, walletDeducted: true },
    ['delivery free', 'total_amount 500'],
  ],
  [
    'wallet money, and the rest paid',
    'USER_ORDER_DETAILS',
    { ...fromWallet, walletDeducted: true, payment: paid },
    [
      'delivery free',
      'total_amount 500',
      'wallet_amount -100',
      'cashback_used -50',
      'amount_paid 350',
    ],
  ],
  [
    'a part online, the rest in cash',
    'USER_ORDER_DETAILS',
    { partialPayment: split },
    ['delivery free', 'total_amount 500', 'paid_online -300', 'amount_payable 200'],
  ],
  [
    'an online payment above the price of the remaining items',
    'USER_ORDER_DETAILS',
    { partialPayment: split, totalAmountToPaid: 280, payment: paid },
    ['delivery free', 'total_amount 280', 'paid_online -300', 'went_back 20'],
  ],
  [
    'wallet money of a cancelled order that was not fully paid',
    'USER_ORDER_DETAILS',
    { ...fromWallet, walletDeducted: true, status: 'Cancelled' },
    ['delivery free', 'total_amount 500', 'wallet_amount -100', 'cashback_used -50'],
  ],
  [
    'a cancelled order whose transfer never arrived',
    'USER_ORDER_DETAILS',
    {
      ...fromWallet,
      walletDeducted: true,
      status: 'Cancelled',
      payment: { ...paid, mode: 'custom', received: false },
    },
    ['delivery free', 'total_amount 500', 'wallet_amount -100', 'cashback_used -50'],
  ],
  [
    'a transfer that the staff still have to check',
    'ORDER_DETAILS',
    { ...fromWallet, walletDeducted: true, payment: { ...paid, mode: 'custom' } },
    [
      'delivery free',
      'total_amount 500',
      'wallet_amount -100',
      'cashback_used -50',
      'amount_payable 350',
    ],
  ],
  [
    'unavailable units of an order that is paid later',
    'ORDER_PAYMENT',
    { unavailablePrice: 60 },
    ['delivery free', 'total_unavailable -60', 'total_amount 500'],
  ],
  [
    'units that became unavailable before and after the payment',
    'ORDER_DETAILS',
    { unavailablePrice: 60, stillInTotal: 20, autoConfirmOrder: true, payment: paid },
    ['delivery free', 'total_unavailable -40', 'total_amount 500'],
  ],
  [
    'units that became unavailable after the payment',
    'ORDER_DETAILS',
    { unavailablePrice: 60, stillInTotal: 60, autoConfirmOrder: true, payment: paid },
    ['delivery free', 'total_amount 500'],
  ],
])('lists the price rows for %s (%s)', (_, section, order, rows) => {
  expect(shown(order, section)).toEqual(rows);
});
