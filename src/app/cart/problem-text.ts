import type { Label, LabelService } from '../core/language/label.service';
import { type CartLine, type LineProblem, findLineProblem } from './cart-line';

const problemLabels: Record<LineProblem['reason'], Label> = {
  off: 'SHARED.not_available',
  noMemberships: 'USER_CART.no_memberships',
  noSubscriptions: 'USER_CART.no_subscriptions',
  none: 'USER_CART.out_of_stock',
  left: 'PRODUCT_DETAILS.qty_left_msg',
  most: 'USER_CART.max_quantity_allowed',
  least: 'USER_CART.min_quantity_required',
  addOns: 'USER_CART.choose_add_ons',
};

/** Returns the text that tells the customer why a line can't be ordered as it is. */
export function describeLineProblem(line: CartLine, labels: LabelService): string | undefined {
  const problem = findLineProblem(line);
  if (!problem) return undefined;
  const names = line.staleAddOns?.gone.join(', ');
  if (problem.reason === 'addOns' && names) {
    return labels.text('USER_CART.add_ons_gone', { names });
  }
  const quantity = 'limit' in problem ? problem.limit : 0;
  return labels.text(problemLabels[problem.reason], { quantity, qty: quantity });
}
