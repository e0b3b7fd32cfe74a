import type { OrderLine } from '../orders/order';
import type { OrderVendor, VendorProgress } from '../orders/order-vendor';
import { withProgress } from './vendor';

const line = (productId: string, id: string, status: VendorProgress) =>
  ({ productId, vendorStatus: { id, status, unavailableQty: 0 } }) as OrderLine;
const part = (id: string, status: VendorProgress): OrderVendor => ({ id, status, vendor: {} });

it("keeps another vendor's progress that came meanwhile", () => {
  const now = {
    products: [line('jam', 'vikram', 'notSet'), line('milk', 'hill-farm', 'dispatched')],
    vendors: [part('vikram', 'notSet'), part('hill-farm', 'dispatched')],
  };
  const sent = {
    products: [line('jam', 'vikram', 'prepared'), line('milk', 'hill-farm', 'notSet')],
    vendors: [part('vikram', 'prepared'), part('hill-farm', 'notSet')],
  };
  expect(withProgress(now, sent, 'vikram')).toEqual({
    products: [line('jam', 'vikram', 'prepared'), line('milk', 'hill-farm', 'dispatched')],
    vendors: [part('vikram', 'prepared'), part('hill-farm', 'dispatched')],
  });
});

it('refuses progress on lines that the store changed meanwhile, and leaves cancelled ones as they are', () => {
  const sent = { products: [line('jam', 'vikram', 'dispatched')] };
  const replaced = { products: [line('honey', 'vikram', 'prepared')] };
  const fewer = { products: [{ ...line('jam', 'vikram', 'prepared'), quantity: 1 }] };
  const cancelled = { products: [line('jam', 'vikram', 'cancelled')] };
  expect(() => withProgress(replaced, sent, 'vikram')).toThrow();
  expect(() => withProgress(fewer, sent, 'vikram')).toThrow();
  expect(withProgress(cancelled, sent, 'vikram')).toMatchObject(cancelled);
});
