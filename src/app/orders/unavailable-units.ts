import { isPaymentReceived } from '../../../common/payment.ts';
import { isPlan } from '../../../common/supplied.ts';
import type { Order, OrderLine } from './order';

/** What a paid subscription or membership doesn't bring is settled when it is ended. */
export const isRunning = (order: Order, line: OrderLine): boolean =>
  isPlan(line) && isPaymentReceived(order);
