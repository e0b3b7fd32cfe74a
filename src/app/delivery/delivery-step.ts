import { type Order, openStatuses } from '../orders/order';

/** What the agent changes on an order's way to the customer. */
export type DeliveryStep = Partial<Pick<Order, 'status' | 'deliveryStatus'>>;

/**
 * Whether a step can still be written: the store or another agent may have had the order since this one looked at it.
 * It is "done" when it stands there already, as after an answer that got lost on the way.
 */
export function checkStep(
  order: DeliveryStep & Pick<Order, 'status' | 'deliveryAgentId'>,
  agentId: string | undefined,
  step: DeliveryStep,
): 'open' | 'done' | 'lost' {
  if (!agentId || order.deliveryAgentId !== agentId) return 'lost';
  const { status = order.status, deliveryStatus = order.deliveryStatus } = step;
  if (order.status === status && order.deliveryStatus === deliveryStatus) return 'done';
  return openStatuses.includes(order.status) ? 'open' : 'lost';
}
