import type { ProductWithId } from '../catalogue/product';
import { appointmentSetup } from './appointment';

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
