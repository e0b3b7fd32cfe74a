import { beforeEach, expect, it } from 'vitest';
import type { Fields } from '../db.ts';
import { openShop, type Shop } from '../test-shop.ts';

let shop: Shop;
beforeEach(async () => {
  shop = await openShop();
  for (const id of ['b1', 'b2']) await shop.writeAs('meera', `bookings/${id}`, BOOKING);
  await shop.settled();
});

/** For 50. */
const BOOKING = {
  item: { id: 'tea', price: 50, allowPayment: true },
  user: { id: 'meera', name: 'Meera' },
  status: 'pending',
  payment: { required: true },
};

/** A client tells of a payment, and then writes it into the booking, where the access rules let it. */
async function pay(booking: string, details: Fields, more: Fields = {}): Promise<void> {
  const note = { userId: 'meera', orderId: booking, mode: 'razorpay', details, ...more };
  await shop.writeAs(note.userId, `payment/history/payments/${Math.random()}`, note);
  await shop.settled();
  const now = await shop.read(`bookings/${booking}`);
  if (now?.['status'] !== 'pending' || note.userId !== 'meera') return;
  const payment = { completed: note.mode !== 'cash', mode: note.mode, details };
  await shop.writeAs('meera', `bookings/${booking}`, { ...now, status: 'accepted', payment });
  await shop.settled();
}

const booking = (id: string) => shop.read(`bookings/${id}`);
const balance = async (uid = 'meera') =>
  (await shop.read<{ wallet: { balance: number } }>(`users/${uid}`))!.wallet.balance;

const accepted = { status: 'accepted', payment: { completed: true } };
const unpaid = { status: 'pending', payment: { completed: false } };

it.each([
  ['in full', 50, {}, accepted, 100],
  ['with a part from the wallet', 30, { walletAmount: 20 }, accepted, 80],
  ['too little, which goes to the wallet', 49, {}, unpaid, 149],
  ['beyond the balance', 30, { walletAmount: 101 }, unpaid, 130],
])('a booking is paid %s', async (_, amount, note, outcome, left) => {
  await pay('b1', await shop.paid(amount), note);
  expect(await booking('b1')).toMatchObject(outcome);
  expect(await balance()).toBe(left);
});

it('a payment counts for one booking, and for the one who booked', async () => {
  const details = await shop.paid(50);
  await pay('b1', details, { userId: 'rahul' });
  await pay('b1', details);
  await pay('b2', details);
  expect([await booking('b1'), await booking('b2')]).toMatchObject([accepted, unpaid]);
  expect([await balance(), await balance('rahul')]).toEqual([100, 0]);
});

it('a payment by a provider that the store does not know counts for nothing', async () => {
  await pay('b1', await shop.paid(50), { mode: 'elsewhere' });
  expect(await booking('b1')).toMatchObject(unpaid);
});

it('what comes for a booking that is paid or refused goes to the wallet', async () => {
  await pay('b1', await shop.paid(50));
  await pay('b1', await shop.paid(50), { walletAmount: 10 });
  expect(await balance()).toBe(150);
  await shop.db.update('bookings/b2', { status: 'rejected' });
  await pay('b2', await shop.paid(50), { walletAmount: 10 });
  expect(await balance()).toBe(200);
});

it('a paid booking that the store refuses is paid back, once', async () => {
  await pay('b1', await shop.paid(30), { walletAmount: 20 });
  for (const note of ['', 'again']) {
    await shop.db.update('bookings/b1', { status: 'rejected', note });
    await shop.settled();
  }
  expect(await balance()).toBe(130);
  expect(await booking('b1')).toMatchObject({ status: 'rejected' });
});

it('a rejected booking gives back the part from the wallet at once, and the transfer when it has come', async () => {
  const payment = { completed: true, mode: 'upiManual', walletAmount: 20 };
  await pay('b1', {}, { mode: 'wallet', walletAmount: 20, payment });
  expect(await balance()).toBe(80);
  await shop.db.update('bookings/b1', { status: 'rejected' });
  await shop.settled();
  expect(await balance()).toBe(100);
  await shop.db.update('bookings/b1', { 'payment.received': true });
  await shop.settled();
  expect(await balance()).toBe(130);
});

it('what the staff marks as paid stays paid', async () => {
  await pay('b1', await shop.paid(1));
  expect(await booking('b1')).toMatchObject(unpaid);
  const now = (await booking('b1'))!;
  const payment = { ...(now['payment'] as Fields), completed: true };
  await shop.writeAs('anita', 'bookings/b1', { ...now, status: 'accepted', payment });
  await shop.settled();
  expect(await booking('b1')).toMatchObject(accepted);
});

it('cash makes up for a wallet that did not pay', async () => {
  await pay('b1', { amount: 0 }, { mode: 'cash', walletAmount: 101 });
  await pay('b2', { amount: 30 }, { mode: 'cash', walletAmount: 20 });
  expect([await booking('b1'), await booking('b2')]).toMatchObject([
    { payment: { details: { amount: 50 } } },
    { payment: { details: { amount: 30 } } },
  ]);
  expect(await balance()).toBe(80);
});

it('so does a transfer, and the staff see how much they have to look for', async () => {
  const payment = { completed: true, mode: 'upiManual', walletAmount: 101 };
  await pay('b1', {}, { mode: 'wallet', walletAmount: 101, payment });
  expect(await booking('b1')).toMatchObject({ status: 'accepted', payment: { walletAmount: 0 } });
  expect(await balance()).toBe(100);
  // Nobody has told the store of this part.
  const claimed = { ...payment, walletAmount: 49 };
  await shop.db.update('bookings/b2', { status: 'accepted', payment: claimed });
  await shop.settled();
  expect(await booking('b2')).toMatchObject({ payment: { details: { amount: 50 } } });
});

it('a booking costs what it did when it was made', async () => {
  await shop.db.update('products/tea', { prodPrice: 80 });
  await pay('b1', { amount: 50 }, { mode: 'cash' });
  await pay('b2', await shop.paid(50));
  expect([await booking('b1'), await booking('b2')]).toMatchObject([
    { payment: { details: { amount: 50 } } },
    accepted,
  ]);
});

it.each([
  ['by card', 'razorpay', 50, {}, { ...accepted, payment: { completed: true, mode: 'razorpay' } }],
  ['with too little by card', 'razorpay', 49, {}, unpaid],
  ['from the wallet', 'wallet', 0, { walletAmount: 50 }, accepted],
  ['from an empty wallet', 'wallet', 0, { walletAmount: 101 }, unpaid],
  [
    'with a part from the wallet, the rest in cash',
    'cash',
    0,
    { walletAmount: 20 },
    { status: 'accepted', payment: { completed: false, mode: 'cash', details: { amount: 30 } } },
  ],
])(
  'a booking knows that it was paid %s, though the phone could tell of it but once',
  async (_, mode, amount, parts, outcome) => {
    const details = amount ? await shop.paid(amount) : { amount: 0 };
    const payment = { completed: true, mode, details };
    const note = { userId: 'meera', orderId: 'b1', mode, details, payment, ...parts };
    await shop.writeAs('meera', 'payment/history/payments/n1', note);
    await shop.settled();
    expect(await booking('b1')).toMatchObject(outcome);
  },
);
