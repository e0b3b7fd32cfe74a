import type { PayableOrder } from './payable-order';
import { withPaymentFee } from './payment-amounts';

const order = {
  products: [{ price: 1000, quantity: 1, gst: 5 }],
  totalAmountToPaid: 1000,
  defaultGst: 50,
} as PayableOrder;

it('puts one fee on an order, however many ways to pay are tried', () => {
  const first = withPaymentFee(order, { charge: 20, name: 'Cash handling' });
  expect(first.totalAmountToPaid).toBe(1020);
  const second = withPaymentFee(first, { charge: 18, name: 'Online payment' });
  expect(second).toMatchObject({
    totalAmountToPaid: 1018,
    extraChargeOnPayment: { charge: 18, name: 'Online payment' },
  });
  expect(second.deliveryGstObj.extraChargeGst).toBeCloseTo(18 - 18 / 1.05);
  expect(withPaymentFee(second, { charge: 0, name: '' }).totalAmountToPaid).toBe(1000);
});
