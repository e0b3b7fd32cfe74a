import type { OrderQuantity } from '../../products-to-deliver';
import { isCancelledOrRejected } from '../../../../../common/order-status.ts';
import { isPaymentReceived, isTransferUnchecked } from '../../../../../common/payment.ts';
import type { LabelKey } from '../../../core/language/label.service';
import type { Order } from '../../order';

type Paid = Pick<Order, 'heldBack' | 'payment' | 'status' | 'totalAmountToPaid'>;

/** Returns the label for an order's payment in the staff's list. Cancelled orders only have one while money has to be checked. */
export function getPaymentStatus(order: Paid): LabelKey<'ADMIN_ORDERS'> | undefined {
  if (order.heldBack) return 'payment_cash_to_check';
  if (isTransferUnchecked(order)) return 'payment_claimed';
  if (!order.totalAmountToPaid || isCancelledOrRejected(order)) return undefined;
  if (isPaymentReceived(order)) return 'payment_paid';
  return order.payment?.mode === 'cash' ? 'payment_unpaid_cash' : 'payment_unpaid';
}

/** Returns how many units of each pack size are needed. */
export function getVariantsQty(parts: OrderQuantity[]): { weight: string; qty: number }[] {
  const totals = new Map<string, number>();
  for (const { quantity, weight } of parts) {
    if (weight) totals.set(weight, (totals.get(weight) ?? 0) + quantity);
  }
  return Array.from(totals, ([weight, qty]) => ({ weight, qty }));
}
