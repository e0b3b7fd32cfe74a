import { type PaidDocument, getPartialPaymentObj, getPayableAmount } from './payment-record';

const half = { status: true, cod: 50, online: { amount: 50, completed: false } };

it.each<[string, Partial<PaidDocument>, number, object | undefined]>([
  ['the whole price', {}, 110, undefined],
  ['what wallet and cashback leave', { walletAmount: 30.1, cashbackAmount: 20 }, 59.9, undefined],
  [
    'the whole price, though it might be split',
    { partialPayment: { ...half, status: false } },
    110,
    undefined,
  ],
  [
    'one part, and cash bears the fee',
    { partialPayment: half },
    50,
    { online: 50, cod: 60, status: 'pending' },
  ],
  [
    'one part of what the wallet leaves',
    { walletAmount: 40, partialPayment: { ...half, online: { amount: 30, completed: false } } },
    30,
    { online: 30, cod: 40, status: 'pending' },
  ],
])('a gateway takes %s', (_, more, payable, partial) => {
  const order: PaidDocument = {
    // with a fee of 10
    amount: 110,
    id: 'b1',
    collection: 'bookings',
    gst: { value: 0, isExclusive: false, total: 0 },
    userId: 'meera',
    ...more,
  };
  expect(getPayableAmount(order)).toBe(payable);
  expect(getPartialPaymentObj(order)).toEqual(partial);
});
