import type { VendorProgress } from '../../../common/vendor-step.ts';
import { type VendorOrderLine, overallStatus } from './vendor-order';

it.each<[VendorProgress, VendorProgress[]]>([
  ['prepared', ['cancelled', 'prepared', 'notSet']],
  ['notSet', ['notSet', 'prepared']],
  ['cancelled', ['cancelled', 'cancelled']],
  ['notSet', []],
])('an order is %s with lines that are %s', (expected, lines) => {
  const own = lines.map((status) => ({ vendorStatus: { status } }) as VendorOrderLine);
  expect(overallStatus(own)).toBe(expected);
});
