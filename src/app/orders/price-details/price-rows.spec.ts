import type { Order } from '../order';
import { type PriceSection, createPriceRows } from './price-rows';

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
const shown = (order: Partial<Order>, section: PriceSection) =>
  createPriceRows({ ...plain, ...order }, section, 'GST')
    .slice(2)
    .map(({ title, amount }) => {
      const name = 'name' in title ? title.name : title.label.split('.')[1];
      return `${name} ${amount ?? 'free'}`;
    });

it('splits the list price into goods and their own tax', () => {
  const [goods, tax] = createPriceRows(plain, 'ORDER_PAYMENT', 'VAT');
  expect([goods.amount, tax.title, tax.amount]).toEqual([500, { name: 'VAT' }, 90]);
});

it.each<[string, PriceSection, Partial<Order>, string[]]>([
  ['free delivery', 'ORDER_DETAILS', {}, ['delivery free', 'total_amount 500']],
  [
    'pickup without a charge',
    'ORDER_DETAILS',
    { storePickupObj: { charges: 0 }, delivery: 40 },
    ['store_pickup_charges 0', 'total_amount 500'],
  ],
  [
    'wallet money that is only meant to be taken',
    'ORDER_PAYMENT',
    fromWallet,
    ['delivery free', 'total_amount 350'],
  ],
  [
    'wallet money that was taken',
    'ORDER_PAYMENT',
    { ...fromWallet, walletDeducted: true },
    ['delivery free', 'wallet_amount -100', 'cashback_used -50', 'total_amount 350'],
  ],
  [
    'wallet money at checkout, which its own section shows',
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
    'more online than the goods that are left cost',
    'USER_ORDER_DETAILS',
    { partialPayment: split, totalAmountToPaid: 280, payment: paid },
    ['delivery free', 'total_amount 280', 'paid_online -300', 'went_back 20'],
  ],
  [
    'wallet money of a cancelled order, whose rest nobody pays',
    'USER_ORDER_DETAILS',
    { ...fromWallet, walletDeducted: true, status: 'Cancelled' },
    ['delivery free', 'total_amount 500', 'wallet_amount -100', 'cashback_used -50'],
  ],
  [
    'a cancelled order, whose transfer never came',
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
    'missing units of an order that is paid later',
    'ORDER_PAYMENT',
    { unavailablePrice: 60 },
    ['delivery free', 'total_unavailable -60', 'total_amount 500'],
  ],
  [
    'units that were missing before an order was paid, and after it',
    'ORDER_DETAILS',
    { unavailablePrice: 60, stillInTotal: 20, autoConfirmOrder: true, payment: paid },
    ['delivery free', 'total_unavailable -40', 'total_amount 500'],
  ],
  [
    'missing units of an order that was paid before',
    'ORDER_DETAILS',
    { unavailablePrice: 60, stillInTotal: 60, autoConfirmOrder: true, payment: paid },
    ['delivery free', 'total_amount 500'],
  ],
])('%s (%s)', (_, section, order, rows) => {
  expect(shown(order, section)).toEqual(rows);
});
