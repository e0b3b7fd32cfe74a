import { isPaymentReceived } from '../../../common/payment.ts';
import { isSubscriptionOrMembership } from '../../../common/available-lines.ts';
import type { Order, OrderLine } from './order';

/**
 * Whether the line is a paid subscription or membership. No units can be taken off it, because it is refunded when it is ended.
 */
export const isPaidSubscriptionOrMembership = (order: Order, line: OrderLine): boolean =>
  isSubscriptionOrMembership(line) && isPaymentReceived(order);
