import { ChangedMeanwhileError, isSame } from '../core/merge';
import { type Order, type StoredOrder, isOff } from '../orders/order';
import type { VendorProgress } from '../orders/order-vendor';
import { type VendorOrderLine, type VendorOrderView, vendorOrderView } from './vendor';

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

interface VendorStep {
  /** The order as the vendor saw it. */
  shown: VendorOrderView;
  /** The vendor's lines in it, with the units counted that are missing. */
  lines: VendorOrderLine[];
  vendorId: string;
  step: VendorProgress;
}

/**
 * What a step changes of an order that stands so `now`: nothing, when only the answer to it got lost. Fails when somebody
 * has changed the vendor's own lines meanwhile; other vendors may have.
 */
export function changesOf(
  now: StoredOrder,
  { shown, lines, vendorId, step }: VendorStep,
): Pick<Order, 'products' | 'vendors'> | undefined {
  const view = vendorOrderView(now, vendorId);
  const changes = withStep(view, lines, vendorId, step);
  if (isSame(changes, { products: now.products, vendors: now.vendors })) return undefined;
  if (isOff(now) || !isSame(view.products, shown.products)) throw new ChangedMeanwhileError();
  return changes;
}
