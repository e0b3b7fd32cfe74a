import { expect, it } from 'vitest';
import { checkVendorStep, vendorProgressOf, vendorProgressSteps } from './vendor-step.ts';

const lines = (...status: string[]) =>
  status.map((one) => ({
    quantity: 3,
    vendorStatus: { id: 'vikram', status: one, unavailableQty: 0 },
  }));
const vendor = { uid: 'vikram', role: 'vendor' };

it.each([
  ['prepared', ['cancelled', 'prepared', 'notSet']],
  ['notSet', ['notSet', 'prepared']],
  ['cancelled', ['cancelled', 'cancelled']],
  ['notSet', []],
])('returns "%s" for a vendor whose lines are %s', (expected, own) => {
  expect(vendorProgressOf(lines(...own), 'vikram')).toBe(expected);
});

/** The results are in the order of `vendorProgressSteps`: save what is unavailable, prepared, dispatched, cancelled. */
it.each([
  ['Pending', 'notSet', 'yes yes lines yes'],
  ['Pending', 'prepared', 'lines done Pending lines'],
  ['Confirmed', 'prepared', 'lines done yes lines'],
  ['Dispatched', 'notSet', 'yes yes lines yes'],
  ['Dispatched', 'dispatched', 'lines lines done lines'],
  // The customer has the products, but the vendor can still record what they did.
  ['Delivered', 'notSet', 'Delivered yes lines Delivered'],
  ['Cancelled', 'notSet', 'Cancelled Cancelled Cancelled Cancelled'],
])(
  'in a %s order with lines that are %s, the results for the vendor are: %s',
  (status, own, heard) => {
    const order = { status, products: lines(own), vendorIds: ['vikram'], userId: 'meera' };
    expect(vendorProgressSteps.map((step) => checkVendorStep(vendor, order, step)).join(' ')).toBe(
      heard,
    );
    expect(checkVendorStep({ ...vendor, uid: 'farm' }, order, 'prepared')).toBe('never');
    expect(checkVendorStep(vendor, { ...order, userId: 'vikram' }, 'prepared')).toBe('own');
  },
);
