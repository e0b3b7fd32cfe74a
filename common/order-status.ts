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

/** Nothing of it is to be prepared any more. */
export const isOff = ({ status }: { status: string }): boolean =>
  ['Rejected', 'Cancelled', 'Returned'].includes(status);
