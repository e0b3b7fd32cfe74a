import { isPaymentReceived } from '../../../common/payment.ts';
import { isSubscriptionOrMembership } from '../../../common/supplied-lines.ts';
import type { Order, OrderLine } from './order';

/** What a paid subscription or membership doesn't bring is settled when it is ended. */
export const isRunning = (order: Order, line: OrderLine): boolean =>
  isSubscriptionOrMembership(line) && isPaymentReceived(order);
