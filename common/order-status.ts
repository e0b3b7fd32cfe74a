/** What becomes of an order, in the order of its timeline. */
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

/** Such an order comes to nothing, and gives back all that it took. */
export const isCalledOff = ({ status }: { status: string }): boolean =>
  status === 'Rejected' || status === 'Cancelled';

/** Nothing of it is to be prepared any more. */
export const isOff = (order: { status: string }): boolean =>
  isCalledOff(order) || order.status === 'Returned';
