import type { OrderQuantity } from '../../products-to-deliver';
import { hasCome } from '../../../../../common/payment.ts';
import type { Order } from '../../order';

/** How an order stands with its payment: the label of the staff's list for it. */
export function getPaymentStatus(order: Pick<Order, 'heldBack' | 'payment'>): string {
  const { payment } = order;
  if (order.heldBack) return 'payment_cash_to_check';
  if (hasCome(order)) return 'payment_paid';
  // Its customer has only told of it.
  if (payment?.completed && payment.received === undefined) return 'payment_claimed';
  return payment?.mode === 'cash' ? 'payment_unpaid_cash' : 'payment_unpaid';
}

/** How much is needed of each pack size of a product. */
export function getVariantsQty(parts: OrderQuantity[]): { weight: string; qty: number }[] {
  const totals = new Map<string, number>();
  for (const { quantity, weight } of parts) {
    if (weight) totals.set(weight, (totals.get(weight) ?? 0) + quantity);
  }
  return Array.from(totals, ([weight, qty]) => ({ weight, qty }));
}
