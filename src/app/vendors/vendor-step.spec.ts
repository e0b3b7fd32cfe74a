import type { OrderLine } from '../orders/order';
import type { OrderVendor, VendorProgress } from '../orders/order-vendor';
import { type VendorOrderView, vendorOrderView } from './vendor';
import { overallStatus, withStep } from './vendor-step';

type Line = [id: string, status: VendorProgress, missing?: number];

/** An order of three units a line, as Vikram sees it. */
function order(...lines: Line[]): VendorOrderView {
  const products = lines.map(
    ([id, status, unavailableQty = 0]) =>
      ({ quantity: 3, vendorStatus: { id, status, unavailableQty } }) as OrderLine,
  );
  const vendors: OrderVendor[] = [
    { id: 'vikram', status: 'notSet', vendor: {} },
    { id: 'farm', status: 'notSet', vendor: {} },
  ];
  return vendorOrderView({ products, vendors } as never, 'vikram');
}

it.each<[VendorProgress, VendorProgress[]]>([
  ['prepared', ['cancelled', 'prepared', 'notSet']],
  ['notSet', ['notSet', 'prepared']],
  ['cancelled', ['cancelled', 'cancelled']],
  ['notSet', []],
])('an order is %s with lines that are %s', (expected, lines) => {
  const { products } = order(...lines.map((status): Line => ['vikram', status]));
  expect(overallStatus(products)).toBe(expected);
});

it.each<[VendorProgress, Line[], VendorProgress[], OrderVendor['status']]>([
  [
    'prepared',
    [
      ['vikram', 'notSet', 3],
      ['vikram', 'notSet', 1],
    ],
    ['cancelled', 'prepared'],
    'prepared',
  ],
  [
    'cancelled',
    [
      ['vikram', 'notSet'],
      ['farm', 'prepared'],
    ],
    ['cancelled', 'prepared'],
    'cancelled',
  ],
  [
    'dispatched',
    [
      ['vikram', 'cancelled'],
      ['vikram', 'prepared'],
    ],
    ['cancelled', 'dispatched'],
    'dispatched',
  ],
  ['notSet', [['vikram', 'notSet', 1]], ['notSet'], 'partiallyCancelled'],
  [
    'notSet',
    [
      ['vikram', 'notSet'],
      ['farm', 'cancelled'],
    ],
    ['notSet', 'cancelled'],
    'partiallyCancelled',
  ],
  [
    'notSet',
    [
      ['vikram', 'notSet'],
      ['farm', 'notSet'],
    ],
    ['notSet', 'notSet'],
    'notSet',
  ],
])('the step "%s" on %j', (step, lines, expected, own) => {
  const view = order(...lines);
  const { products, vendors } = withStep(view, view.products, 'vikram', step);
  expect(products.map(({ vendorStatus }) => vendorStatus?.status)).toEqual(expected);
  expect(vendors?.map(({ status }) => status)).toEqual([own, 'notSet']);
});
