import type { OrderLine, StoredOrder } from '../orders/order';
import type { OrderVendor, VendorProgress } from '../orders/order-vendor';
import { type VendorOrderView, vendorOrderView } from './vendor';
import { changesOf, overallStatus, withStep } from './vendor-step';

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

const asStored = ({ originalProducts, ...view }: VendorOrderView, more: object = {}) =>
  ({ ...view, products: originalProducts, ...more }) as StoredOrder;
const open = order(['vikram', 'notSet'], ['farm', 'notSet']);
const { products: lines } = open;

it("takes Vikram's lines on and leaves what another vendor did meanwhile", () => {
  const now = asStored(order(['vikram', 'notSet'], ['farm', 'dispatched']));
  const step = { shown: open, lines, vendorId: 'vikram', step: 'prepared' } as const;
  const changes = changesOf(now, step)!;
  expect(changes.products.map(({ vendorStatus }) => vendorStatus?.status)).toEqual([
    'prepared',
    'dispatched',
  ]);
  // Sent again, since the answer got lost.
  expect(changesOf({ ...now, ...changes }, step)).toBeUndefined();
});

it.each([
  ['takes back what was dispatched', asStored(order(['vikram', 'dispatched'], ['farm', 'notSet']))],
  ['forgets missing units', asStored(order(['vikram', 'notSet', 2], ['farm', 'notSet']))],
  ['works on an order that is off', asStored(open, { status: 'Cancelled' })],
])('no old screen %s', (_, now) => {
  const step = { shown: open, lines, vendorId: 'vikram', step: 'cancelled' } as const;
  expect(() => changesOf(now, step)).toThrow();
});
