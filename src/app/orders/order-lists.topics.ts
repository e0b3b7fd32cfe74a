import type { StoredOrder } from './order';

declare global {
  interface BusTopics {
    'user:loadMorePendingOrdersForAdmin': [];
    'user:loadMoreCompletedOrdersForAdmin': [];

    // Both lists are whole, the newest order first, and come again after each change.
    'user:publishPendingOrdersForAdmin': [orders: StoredOrder[]];
    'user:publishCompletedOrdersForAdmin': [orders: StoredOrder[]];
    'user:noPendingOrdersForAdmin': [];
    'user:noCompletedOrdersForAdmin': [];
    /** Follows a list that holds every order there is. */
    'user:noMorePendingOrdersForAdmin': [];
    'user:noMoreCompletedOrdersForAdmin': [];
  }
}
