// What an accountant relies on: the invoices of an order minus its credit note are what the store has kept for it, and the tax is
// the tax in that amount.
import { beforeEach, describe, expect, it } from 'vitest';
import { includedTax, roundToCents } from '../../common/money.ts';
import { totalHeld } from '../ledger.ts';
import { addUpBills, readPdf } from './test-bills.ts';
import type { Order } from '../records.ts';
import { LAMP, openTestStore, TEA, type TestStore } from '../test-store.ts';
import { runDailyWork } from '../triggers/daily.ts';
import type { OrderLedger } from './order-ledger.ts';

/** In per cent. All products have the same rate, so that the tax in any amount is known. */
const RATE = 18;

const COUPON = { qty: 99, perUser: 99, validUpto: '2099-12-31T00:00:00Z' };

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
  const fee = { type: 'flat', charge: 7 };
  const documents: Record<string, object> = {
    'products/tea': { gst: RATE, gstExclusive: true, vendorId: 'vikram', productQty: '' },
    'products/lamp': { gst: RATE, discountedPrice: 250, productQty: '' },
    'users/vikram': { name: 'Vikram', role: 'vendor' },
    'users/meera': { membership: { isMember: true, planConfig: { discount: 5, maxDiscount: 99 } } },
    'features/multiVendor/vendors/vikram': { name: 'Vikram', active: true },
    'features/coupons/codes/ten': { ...COUPON, name: 'TEN', type: 'percentage', amount: 10 },
    'settings/store': { extraCharge: { ...fee, chargeName: 'Packing' } },
    'payment/razorpay': { extraChargeRazorpay: fee },
    'payment/info': { extraCharge: fee, codPercentage: 100 },
  };
  for (const [path, data] of Object.entries(documents))
    await shop.db.set(path, { ...data }, { merge: true });
  await shop.waitForTriggers();
});

const o1 = { orderDocId: 'o1' };
const read = async () => (await shop.read<Order>('orders/o1'))!;
const setStatus = (status: string) => () =>
  shop.call('orders-setStatus', { ...o1, status, reason: '' }, 'anita');
const miss = (unavailable: object) => () =>
  shop.call('orders-takeOff', { ...o1, unavailable }, 'anita');
const noteCash = (by: string) => () =>
  shop.call('orders-noteReceived', { ...o1, hasCome: true }, by);
const giveBack = (part: number) => async () => {
  const { amount } = await shop.call<{ amount: number }>('orders-getRefund', o1, 'anita');
  const refundAmount = roundToCents(amount * part);
  const sent = { order: { id: 'o1' }, refundAmount };
  expect(await shop.call('orders-returnOrderByAdmin', sent, 'anita')).toEqual({ status: true });
};

const order = async (more: Partial<Order> = {}) =>
  shop.order('o1', { products: [TEA, LAMP], couponId: 'ten', ...more }, { deliveryAgentId: 'dev' });
const chooseCash = () =>
  shop.call('payments-paymentWithCash', { ...o1, extraChargeOnPayment: { charge: 7 } }, 'meera');
const payByCard = async () => {
  const { totalAmountToPaid } = await read();
  const purpose = { kind: 'orders', id: 'o1', walletAmount: 50 } as const;
  expect(await shop.payOnline(totalAmountToPaid - 50 + 7, purpose)).toBe('settled');
};
async function payHalfByCard() {
  await shop.db.update('payment/info', { codPercentage: 50 });
  const half = Math.floor((await read()).totalAmountToPaid * 50) / 100;
  const purpose = { kind: 'orders', id: 'o1', isSplit: true } as const;
  // What is too much goes to the wallet.
  expect(await shop.payOnline(half + 0.01, purpose)).toBe('settled');
}
const reportTransfer = async () => {
  const { totalAmountToPaid: amount } = await read();
  const transfer = { mode: 'upiManual' };
  await shop.call('payments-payByTransfer', { order: o1, transfer, amount }, 'meera');
};

const subData = { type: 'daily', qtyPerDay: 1, totalDeliveries: 4 };
const subscribe = () =>
  order({ products: [{ ...TEA, orderType: 'subscription', quantity: 4, subData }, LAMP] });
const nextDay = async () => {
  shop.time = new Date(shop.time.getTime() + 24 * 3_600_000);
};
async function deliverNextDay() {
  await nextDay();
  await runDailyWork(shop);
  await shop.waitForTriggers();
}
const endSubscription = () => shop.writeAs('anita', 'subscriptions/o1-0');
const cancelDelivery = () =>
  shop.call('orders-setStatus', { orderDocId: 'o1-0-1', status: 'Cancelled' }, 'anita');

const orderByStaff = (additionalDiscount: number) => () =>
  shop.call(
    'orders-placeOrder',
    { msgId: 'o1', userId: 'meera', products: [TEA, LAMP], delivery: 60, additionalDiscount },
    'anita',
  );

const makeNoInvoices = () => shop.db.update('payment/info', { generateInvoice: false });
const askForInvoice = async () => {
  expect(await read()).not.toHaveProperty('invoice');
  await shop.call('orders-generateInvoiceByAdmin', { orderId: 'o1' }, 'anita');
};

type Step = () => Promise<unknown>;
const lives: [name: string, creditNotes: number, ...steps: Step[]][] = [
  ['paid by card', 0, order, payByCard],
  ['paid in cash', 0, order, chooseCash, noteCash('anita')],
  ['with a discount by the staff', 0, orderByStaff(90), noteCash('anita')],
  ['with a discount above the price of its products', 0, orderByStaff(380), noteCash('anita')],
  ['paid, without a lamp', 0, order, miss({ 1: 1 }), payByCard, miss({ 0: 1 })],
  ['cancelled after the payment', 1, order, payByCard, setStatus('Cancelled')],
  ['cancelled after half of the payment', 1, order, payHalfByCard, setStatus('Cancelled')],
  ['refused at the door', 1, order, chooseCash, setStatus('Dispatched'), setStatus('Cancelled')],
  ['whose products are all unavailable', 1, order, payByCard, miss({ 0: 2, 1: 1 })],
  [
    'cancelled before its transfer arrives',
    1,
    order,
    reportTransfer,
    setStatus('Cancelled'),
    noteCash('anita'),
  ],
  [
    'that costs less after its cancellation, because a transfer has no fee',
    1,
    order,
    chooseCash,
    setStatus('Cancelled'),
    reportTransfer,
  ],
  [
    'cancelled while the agent has the cash',
    1,
    order,
    chooseCash,
    setStatus('Dispatched'),
    noteCash('dev'),
    setStatus('Cancelled'),
    noteCash('anita'),
  ],
  [
    'cancelled without its tea before the staff have the cash',
    1,
    order,
    chooseCash,
    setStatus('Dispatched'),
    noteCash('dev'),
    miss({ 0: 2 }),
    setStatus('Cancelled'),
  ],
  ['returned', 1, order, payByCard, setStatus('Delivered'), giveBack(1)],
  ['returned for a part of the money', 1, order, payByCard, setStatus('Delivered'), giveBack(0.3)],
  ['returned without a refund', 0, order, payByCard, setStatus('Delivered'), giveBack(0)],
  ['whose subscription ends early', 1, subscribe, payByCard, deliverNextDay, endSubscription],
  ['with a cancelled delivery', 1, subscribe, payByCard, deliverNextDay, cancelDelivery],
  [
    'returned in part, whose subscription ends later',
    1,
    subscribe,
    payByCard,
    deliverNextDay,
    setStatus('Delivered'),
    giveBack(0.2),
    endSubscription,
  ],
  [
    'cancelled after one delivery of its subscription',
    1,
    subscribe,
    payByCard,
    deliverNextDay,
    setStatus('Cancelled'),
  ],
  [
    'whose subscription ended before there was an invoice',
    1,
    makeNoInvoices,
    subscribe,
    payByCard,
    deliverNextDay,
    endSubscription,
    askForInvoice,
  ],
  [
    'with a cancelled delivery, which gets its invoice on request',
    1,
    makeNoInvoices,
    subscribe,
    payByCard,
    deliverNextDay,
    cancelDelivery,
    askForInvoice,
  ],
  [
    'cancelled after one delivery, which gets its invoice on request',
    1,
    makeNoInvoices,
    subscribe,
    payByCard,
    deliverNextDay,
    setStatus('Cancelled'),
    askForInvoice,
  ],
];

describe.each([
  ['one invoice', false],
  ['an invoice for each vendor', true],
])('with %s', (_, multipleVendorInvoices) => {
  it.each(lives)('the papers say what the store has kept for an order %s', async (...life) => {
    const [, creditNotes, ...steps] = life;
    await shop.db.set('features/multiVendor', { active: true, multipleVendorInvoices });
    for (const step of steps) {
      await step();
      await shop.waitForTriggers();
    }
    const ledgers = await shop.db.query<OrderLedger>('ledger');
    const held = ledgers.reduce((sum, { data }) => sum + totalHeld(data), 0);
    const now = await read();
    const kept = held - (now.heldBack?.amount ?? 0);
    const { total, tax } = await addUpBills(shop, now);
    expect(total).toBeCloseTo(kept, 5);
    expect(Math.abs(tax - includedTax(kept, RATE)), `${tax} of ${kept}`).toBeLessThan(0.03);
    const { last = 0 } = (await shop.read<{ last: number }>('counters/creditNotes')) ?? {};
    expect(last).toBe(creditNotes);
  });
});

it('keeps the numbers and the dates of papers that are drawn again', async () => {
  await shop.db.set('features/multiVendor', { active: true, multipleVendorInvoices: true });
  const headOf = async (name: string) =>
    /Number.* Seller/.exec(await readPdf(shop, `orders/o1/invoice/${name}.pdf`))![0];
  await subscribe();
  await nextDay();
  await payByCard();
  await deliverNextDay();
  await miss({ 1: 1 })();
  expect(await headOf('vendor-1')).toBe('Number 1-1 Order ORD1001 Date 6 Mar 2026 Seller');
  await nextDay();
  await endSubscription();
  await shop.waitForTriggers();
  const first = await headOf('credit-note');
  expect(first).toMatch(/^Number 1 Order ORD1001 Date 8 Mar 2026 Invoices 1, 1-1, 1-0 Refunded/);
  await nextDay();
  await cancelDelivery();
  const again = await headOf('credit-note');
  expect(again).not.toBe(first);
  expect(again.replace(/₹\S+/, '')).toBe(first.replace(/₹\S+/, ''));
});

it("draws no invoice of the store's own if its vendors sell everything, and speaks of no refund if nothing was paid", async () => {
  await shop.db.set('features/multiVendor', { active: true, multipleVendorInvoices: true });
  await shop.db.update('features/delivery', { defaultDeliveryAmt: 0 });
  await shop.db.update('payment/info', { extraCharge: null });
  await order({ products: [TEA] });
  await shop.call('payments-paymentWithCash', o1, 'meera');
  expect(await read()).toMatchObject({ invoice: { status: 'generated', url: '', number: '1' } });
  await setStatus('Cancelled')();
  const note = await readPdf(shop, 'orders/o1/invoice/credit-note.pdf');
  expect(note).toContain('Invoices 1-1, 1-0 Seller');
});
