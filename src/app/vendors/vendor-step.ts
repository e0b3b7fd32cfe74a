import type { Order } from '../orders/order';
import type { VendorProgress } from '../orders/order-vendor';
import type { VendorOrderLine, VendorOrderView } from './vendor';

/** How far a vendor is with an order: as far as with the first line that wasn't cancelled. */
export function overallStatus(lines: VendorOrderLine[]): VendorProgress {
  const open = lines.find(({ vendorStatus }) => vendorStatus.status !== 'cancelled');
  return open?.vendorStatus.status ?? (lines.length > 0 ? 'cancelled' : 'notSet');
}

/** The lines and vendors of an order once its vendor has taken a step. `lines` are the vendor's, as counted now. */
export function withStep(
  { originalProducts, vendors }: Pick<VendorOrderView, 'originalProducts' | 'vendors'>,
  lines: VendorOrderLine[],
  vendorId: string,
  step: VendorProgress,
): Pick<Order, 'products' | 'vendors'> {
  const products = [...originalProducts];
  for (const { index, quantity, vendorStatus } of lines) {
    const { status, unavailableQty } = vendorStatus;
    const isCancelled = status === 'cancelled' || unavailableQty === quantity;
    products[index] = {
      ...products[index],
      vendorStatus: { id: vendorId, unavailableQty, status: isCancelled ? 'cancelled' : step },
    };
  }
  const isShort = products.some(
    ({ vendorStatus: line }) => line && (line.status === 'cancelled' || line.unavailableQty > 0),
  );
  const status = step === 'notSet' && isShort ? 'partiallyCancelled' : step;
  return {
    products,
    vendors: vendors?.map((entry) => (entry.id === vendorId ? { ...entry, status } : entry)),
  };
}
