import type { KeyOf, Label } from '../../../core/label.service';
import {
  type LineInCart,
  exceedsLimit,
  exceedsStock,
  hasMinQty,
  isOutOfStock,
  isSameProduct,
} from '../../cart-line';

/** What an order must come to; 0 means no limit. */
export interface OrderLimits {
  minOrderAmount: number;
  maxOrderAmount: number;
}

/** Why a cart can't be ordered: a label, and the amount or the line that belongs to it. */
export interface CheckoutIssue {
  label: Label;
  amount?: number;
  lineId?: string;
}

const issue = (key: KeyOf<'USER_CART'>, amount?: number): CheckoutIssue => ({
  label: `USER_CART.${key}`,
  amount,
});
const notAvailable: CheckoutIssue = { label: 'SHARED.remove_ofs_products' };

export function checkoutIssue(
  lines: LineInCart[],
  total: number,
  { minOrderAmount, maxOrderAmount }: OrderLimits,
): CheckoutIssue | undefined {
  if (!total) return issue('not_enough_order_amount');
  if (maxOrderAmount && total > maxOrderAmount) {
    return issue('max_amount_for_order_place_msg', maxOrderAmount);
  }
  const plans = lines.filter(({ orderType }) => orderType === 'membership').length;
  if (plans > 1) return issue('please_proceed_with_only_one_mem_plan');
  const isOnlyPlan = plans === 1 && lines.length === 1;
  if (total < minOrderAmount && !isOnlyPlan) {
    return issue('min_amount_for_order_place_msg', minOrderAmount);
  }
  for (const line of lines) {
    const found = lineIssue(line, lines);
    if (found) return { ...found, lineId: line.id };
  }
  return undefined;
}

function lineIssue(line: LineInCart, lines: LineInCart[]): CheckoutIssue | undefined {
  if (!line.status || isOutOfStock(line)) return notAvailable;
  if (hasMinQty(line) && line.quantity < line.minQty) {
    return issue('min_qty_required_for_products_msg');
  }
  const isStocked = hasMinQty(line) && line.orderType !== 'quotation';
  if (exceedsLimit(line) || (isStocked && exceedsStock(line)))
    return issue('required_qty_unavailable');
  const isTwice = lines.some((other) => other.id !== line.id && isSameProduct(line, other));
  return isTwice ? notAvailable : undefined;
}
