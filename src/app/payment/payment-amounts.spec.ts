import type { PayableOrder } from './payable-order';
import { withPaymentFee } from './payment-amounts';

const order = {
  products: [{ price: 1000, quantity: 1, gst: 5 }],
  totalAmountToPaid: 1000,
  walletAmount: 100,
  defaultGst: 50,
  deliveryGstObj: { extraChargeGst: 1 },
} as PayableOrder;
const twoPercent = { charge: 2, type: 'percentage', chargeName: 'Online payment' };

it('puts one fee on an order, however many ways to pay are tried', () => {
  const first = withPaymentFee(order, { charge: 20, type: 'flat' }, true);
  expect(first.totalAmountToPaid).toBe(1020);

  const second = withPaymentFee(first, twoPercent, true);
  expect(second.totalAmountToPaid).toBe(1018);
  expect(second.extraChargeOnPayment).toEqual({ charge: 18, name: 'Online payment' });
  const tax = 18 - 18 / 1.05;
  expect(second.defaultGst).toBeCloseTo(50 + tax);
  expect(second.deliveryGstObj.extraChargeGst).toBeCloseTo(1 + tax);

  expect(withPaymentFee(second, undefined, true).totalAmountToPaid).toBe(1000);
});
