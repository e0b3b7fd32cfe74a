import type { UnitsByLine } from './order-amounts.ts';
import { isSubscriptionDelivery } from './available-lines.ts';

/** The statuses of an order, as its timeline sorts them. */
export const orderStatuses = [
  'Pending',
  'Rejected',
  'Confirmed',
  'Cancelled',
  'Dispatched',
  'Delivered',
  'Returned',
] as const;

export type OrderStatus = (typeof orderStatuses)[number];

/** The statuses in which the store still has work to do. */
export const openStatuses: readonly OrderStatus[] = ['Pending', 'Confirmed', 'Dispatched'];

/**
 * Whether the order waits for its first payment. That is so in stores where customers pay when they order (`autoConfirmOrder`):
 * the first payment confirms the order, even if it is in cash or a transfer that the staff still have to check.
 */
export const isAwaitingFirstPayment = ({
  autoConfirmOrder,
  status,
}: {
  autoConfirmOrder?: boolean;
  status: string;
}): boolean => autoConfirmOrder === true && status === 'Pending';

/**
 * Whether nothing is reserved for an order that waits for its first payment: neither products nor a time slot. That is so if the
 * customer didn't pay in time, or hasn't accepted a quotation yet.
 */
export const hasNothingReserved = (order: {
  autoConfirmOrder?: boolean;
  metaData?: { inventoryManaged?: boolean };
  status: string;
}): boolean => isAwaitingFirstPayment(order) && order.metaData?.inventoryManaged === false;

/** Whether the order has ended without a sale. Its money, stock, time slot and coupon are then released. */
export const isCancelledOrRejected = ({ status }: { status: string }): boolean =>
  status === 'Rejected' || status === 'Cancelled';

/** Whether the order was cancelled, rejected or returned, so that nothing has to be prepared any more. */
export const hasEndedEarly = (order: { status: string }): boolean =>
  isCancelledOrRejected(order) || order.status === 'Returned';

/** Whether the customer and the store have yet to agree on a quotation. Until then, nothing is reserved or prepared. */
export const isOpenQuotation = ({
  orderType,
  status,
}: {
  orderType?: string;
  status: string;
}): boolean => orderType === 'quotation' && status === 'Pending';

interface OrderWithStatus {
  autoConfirmOrder?: boolean;
  orderType?: string;
  status: string;
}

/** Whether the vendors and the delivery agent can begin to work on the order. */
export const canBePrepared = (order: OrderWithStatus): boolean =>
  !isOpenQuotation(order) && !isAwaitingFirstPayment(order) && !isCancelledOrRejected(order);

/**
 * Whether the order is a sale, so that it can get an invoice. A cancelled or rejected order is one only if the store keeps money for
 * it. The deliveries of subscriptions have no invoices.
 */
export const canBeInvoiced = (order: OrderWithStatus & { keptAmount?: number }): boolean =>
  !isSubscriptionDelivery(order) && (canBePrepared(order) || (order.keptAmount ?? 0) > 0);

/** Whether the delivery agent is on the way with the order. */
export const isBeingDelivered = (order: { deliveryStatus?: string; status: string }): boolean =>
  order.deliveryStatus === 'inProgress' && order.status === 'Dispatched';

/** A change of an order's status, as a client requests it. */
export interface OrderStep {
  status: OrderStatus;
  /** Why the order is cancelled. */
  reason?: string;
  /** The staff's note when they dispatch the order. */
  message?: string;
  /** Whether the app guides the agent to the customer, who can then follow them on a map. */
  isLed?: boolean;
  /** Where the agent is going, if a map knows the address. */
  place?: { lat: number; lng: number };
  /** For products sold by the piece: the number that the staff counted. */
  pieces?: UnitsByLine;
  /** The delivery code that the agent entered. */
  otp?: number;
}
