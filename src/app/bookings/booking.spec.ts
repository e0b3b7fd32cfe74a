import type { ProductWithId } from '../catalogue/product';
import { appointmentSetup } from './appointment';
import {
  type BookingSetup,
  type BookingStatus,
  type SeenBooking,
  getTotalAmount,
  paymentChange,
  statusChange,
} from './booking';

it.each([
  ['tax on top', 500, 100, 18, true, { totalAmount: 708, totalGst: 108, addOnsGst: 18 }],
  ['tax included', 590, 118, 18, false, { totalAmount: 708, totalGst: 108, addOnsGst: 18 }],
  ['no tax', 400, 50, 0, true, { totalAmount: 450, totalGst: 0, addOnsGst: 0 }],
])('a booking costs, with %s', (_, price, totalPrice, value, isExclusive, expected) => {
  const gst = { value, isExclusive };
  const item = { price, gst, addOns: { totalPrice, selectedOptions: [] } };
  const totals = getTotalAmount(item as unknown as BookingSetup['item']);
  for (const [name, amount] of Object.entries(expected)) {
    expect(totals[name as keyof typeof totals]).toBeCloseTo(amount, 9);
  }
});

it('an appointment has the price and the times of its own row', () => {
  const long = { name: 'Long', maxDays: 3, schedules: [] };
  const product: ProductWithId = {
    id: 'lesson',
    prodName: 'Lesson',
    discountedPrice: 10,
    appointment: { schedules: { single: { maxDays: 9, schedules: [] }, variant: [long] } },
  };
  const row = (weight: string) => ({ weight, price: 30, discountedPrice: 25, totalQuantity: '' });
  const asked = [undefined, row('Long'), row('long')].map((entry) => {
    const { item, maxDays } = appointmentSetup(product, entry);
    return [item.price, item.variant, maxDays];
  });
  expect(asked).toEqual([
    [10, undefined, 9],
    [25, 'Long', 3],
    [25, 'long', 0],
  ]);
});

const at = (status: BookingStatus, payment: SeenBooking['payment'] = {}): SeenBooking => ({
  id: 'b1',
  status,
  payment,
});

it.each<[string, BookingStatus, BookingStatus, BookingStatus, object | undefined | 'refused']>([
  ['is rejected', 'pending', 'pending', 'rejected', { status: 'rejected' }],
  ['is rejected by an old screen', 'pending', 'accepted', 'rejected', 'refused'],
  ['is accepted by two', 'pending', 'accepted', 'accepted', undefined],
  ['comes back', 'rejected', 'rejected', 'accepted', 'refused'],
])('a booking %s', (_, seen, now, status, expected) => {
  const change = () => statusChange(at(seen), at(now), status);
  if (expected === 'refused') expect(change).toThrow();
  else expect(change()).toEqual(expected);
});

it('money is noted once, the cash of a divided payment by itself, and never for a rejected booking', () => {
  const partial = { online: 30, cod: 20, status: 'pending' } as const;
  expect(paymentChange(at('accepted', { partial, completed: true }))).toEqual({
    'payment.partial.status': 'completed',
  });
  expect(paymentChange(at('pending', { required: true }))).toMatchObject({
    'payment.mode': 'cash',
  });
  expect(paymentChange(at('accepted', { completed: true }))).toBeUndefined();
  expect(() => paymentChange(at('rejected'))).toThrow();
});
