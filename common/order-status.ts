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
