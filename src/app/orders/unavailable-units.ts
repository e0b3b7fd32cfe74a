import { hasCome } from '../../../common/payment.ts';
import { isPlan } from '../../../common/supplied.ts';
import { type Order, type OrderLine, openStatuses } from './order';

/** Whether the staff can still take off what the store can't supply. */
export const canTakeOff = ({ autoConfirmOrder, orderType, status }: Order): boolean =>
  autoConfirmOrder !== undefined && openStatuses.includes(status) && orderType !== 'subscription';

/** What a paid subscription or membership doesn't bring is settled when it is ended. */
export const isRunning = (order: Order, line: OrderLine): boolean => isPlan(line) && hasCome(order);
