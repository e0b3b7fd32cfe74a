import type { VendorProgress } from '../../../common/vendor-step';
import type { VendorOrderLine } from './vendor';

/** How far a vendor is with an order: as far as with the first line that wasn't cancelled. */
export function overallStatus(lines: VendorOrderLine[]): VendorProgress {
  const open = lines.find(({ vendorStatus }) => vendorStatus.status !== 'cancelled');
  return open?.vendorStatus.status ?? (lines.length > 0 ? 'cancelled' : 'notSet');
}
