import type { StoredOrder } from './order';
import { acceptedQuantity, createVendorOrderView, omitRemovedUnits } from './vendor-order';

it('counts the units that a vendor supplies, without those that staff have taken off, and their price', () => {
  const line = (id: string, quantity: number, unavailableQty = 0) => ({
    quantity,
    price: 10,
    couponDiscount: quantity,
    vendorStatus: { id, status: 'notSet', unavailableQty },
  });
  const products = [line('other', 1), line('vikram', 3), line('vikram', 2), line('vikram', 4, 1)];
  const unavailable = { 0: 1, 1: 1, 2: 2, 3: 1 };
  const whole = { products, unavailable, totalAmountToPaid: 90, delivery: 30 };
  const order = createVendorOrderView(whole as unknown as StoredOrder, 'vikram');
  expect(order.products.map(acceptedQuantity)).toEqual([2, 0, 3]);
  expect(order.totalAmountToPaid).toBe(5 * (10 - 1));
  expect(omitRemovedUnits(order).products.map(({ quantity }) => quantity)).toEqual([2, 3]);
});
