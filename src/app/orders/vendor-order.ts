import { agreedTermsOf, createPriceCalculator } from '../../../common/order-amounts.ts';
import type { OrderLine, StoredOrder } from './order';
import type { VendorLineStatus } from './order-vendor';

/** An order as one of its vendors sees it: only with their own lines, and what the customer pays for these. */
export type VendorOrderView = Omit<StoredOrder, 'products'> & {
  products: VendorOrderLine[];
};

export type VendorOrderLine = OrderLine & {
  vendorStatus: VendorLineStatus;
  /** The line's position among all lines of the order. */
  index: number;
  /** How many units staff have taken off the order. */
  takenOff: number;
};

export function createVendorOrderView(order: StoredOrder, vendorId: string): VendorOrderView {
  const products = order.products
    .map((line, index) => ({ ...line, index, takenOff: order.unavailable?.[index] ?? 0 }))
    .filter((line): line is VendorOrderLine => line.vendorStatus?.id === vendorId);
  const suppliedQuantities = products.map((line) => [line.index, acceptedQuantity(line)]);
  const totalAmountToPaid = createPriceCalculator(agreedTermsOf(order))(
    Object.fromEntries(suppliedQuantities),
  );
  return { ...order, products, totalAmountToPaid };
}

/** Returns the order without the units that staff have taken off. */
export const omitRemovedUnits = (order: VendorOrderView): VendorOrderView => ({
  ...order,
  products: order.products
    .map((line) => ({ ...line, quantity: line.quantity - line.takenOff }))
    .filter(({ quantity }) => quantity > 0),
});

/**
 * Returns how many units the vendor supplies. Staff may have taken off the same units that the vendor reported as unavailable, so
 * only the larger number is subtracted.
 */
export const acceptedQuantity = ({ quantity, takenOff, vendorStatus }: VendorOrderLine): number =>
  quantity - Math.max(takenOff, vendorStatus.unavailableQty);
