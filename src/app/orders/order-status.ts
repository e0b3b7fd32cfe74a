import type { Order, OrderStatus } from './order';

/** Where an order may go from each status. The store's function alone returns one. */
const following: Partial<Record<OrderStatus, OrderStatus[]>> = {
  Pending: ['Rejected', 'Confirmed', 'Cancelled', 'Dispatched', 'Delivered'],
  Confirmed: ['Cancelled', 'Dispatched', 'Delivered'],
  Dispatched: ['Cancelled', 'Delivered'],
};

/** "done": it stands there already; "changed": somebody else has taken it elsewhere meanwhile. */
export function checkChange(now: OrderStatus, status: OrderStatus): 'open' | 'done' | 'changed' {
  if (now === status) return 'done';
  return following[now]?.includes(status) ? 'open' : 'changed';
}

/** What has arrived is off the agent's way, also when the staff were the ones to note it. */
export function withDelivery(changes: Partial<Order>, now: Order): Partial<Order> {
  const isWithAgent = now.deliveryStatus === 'notStarted' || now.deliveryStatus === 'inProgress';
  const isHandedOver = changes.status === 'Delivered' && isWithAgent;
  return isHandedOver ? { ...changes, deliveryStatus: 'delivered' } : changes;
}
