import type { VendorProgress } from '../../../common/vendor-step.ts';
import type { OrderLine, StoredOrder } from './order';
import type { VendorLineStatus } from './order-vendor';

/** An order as one of its vendors sees it. */
export type VendorOrderView = Omit<StoredOrder, 'products'> & {
  products: VendorOrderLine[];
};

export type VendorOrderLine = OrderLine & {
  vendorStatus: VendorLineStatus;
  /** Its position among all lines of the order. */
  index: number;
};

export const vendorOrderView = (order: StoredOrder, vendorId: string): VendorOrderView => ({
  ...order,
  products: order.products
    .map((line, index) => ({ ...line, index }))
    .filter((line): line is VendorOrderLine => line.vendorStatus?.id === vendorId),
});

/** How far a vendor is with an order: as far as with the first line that wasn't cancelled. */
export function overallStatus(lines: VendorOrderLine[]): VendorProgress {
  const open = lines.find(({ vendorStatus }) => vendorStatus.status !== 'cancelled');
  return open?.vendorStatus.status ?? (lines.length > 0 ? 'cancelled' : 'notSet');
}
