import type { ProductWithId } from '../catalogue/product';
import { createAppointmentDialogInputs } from './appointment';
import { type Booking, amountLeftToPay } from './booking';

it('gives an appointment the price and the days of the chosen variant', () => {
  const long = { name: 'Long', maxDays: 3, schedules: [] };
  const product: ProductWithId = {
    id: 'lesson',
    prodName: 'Lesson',
    discountedPrice: 10,
    appointment: { schedules: { single: { maxDays: 9, schedules: [] }, variant: [long] } },
  };
  const row = (weight: string) => ({ weight, price: 30, discountedPrice: 25, totalQuantity: '' });
  const asked = [undefined, row('Long'), row('long')].map((entry) => {
    const { item, maxDays } = createAppointmentDialogInputs(product, entry);
    return [item.price, item.variant, maxDays];
  });
  expect(asked).toEqual([
    [10, undefined, 9],
    [25, 'Long', 3],
    [25, 'long', 0],
  ]);
});

it.each<[string, boolean, Booking['payment'], number]>([
  ['a payment that is due', true, { required: true }, 500],
  ['cash that is due', true, { mode: 'cash', details: { amount: 510 } }, 510],
  ['cash from before the service stopped asking for payments', false, { mode: 'cash' }, 500],
  ['a service that asks for no payment', false, { required: false }, 0],
  ['a payment that has been made', true, { mode: 'cash', completed: true }, 0],
])('returns the amount that is left to pay for %s', (_, allowPayment, payment, left) => {
  const booking = { item: { price: 500, allowPayment }, payment, status: 'accepted' };
  expect(amountLeftToPay(booking as Booking)).toBe(left);
});
