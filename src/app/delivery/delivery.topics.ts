import type { UserAddress } from '../addresses/user-address';
import type { LatLng } from '../core/platform/position';
import type { StoredOrder } from '../orders/order';

declare global {
  interface BusTopics {
    'delivery:getAllOrdersOfDeliveryAgent': [];
    'delivery:publishAllOrdersOfDeliveryAgent': [orders: StoredOrder[]];
    'delivery:noOrdersOfDeliveryAgent': [];

    // the agent's work on one order, by its visible number
    'delivery:startDelivery': [orderId: number, address: UserAddress];
    'delivery:startDeliverySuccess': [orderId: number, deliveryLatLng: LatLng];
    /** The address can't be found on the map. */
    'delivery:startDeliveryUnsuccessful': [message: string];
    'delivery:updateDeliveryStatus': [orderId: number, status: 'inProgress' | 'delivered'];
    'delivery:finishedNavigationSuccess': [];
    'delivery:dispacthOrderByAgent': [orderId: number];
    'delivery:dispacthOrderByAgentSuccessfully': [];
    'delivery:deliverOrderByAgent': [orderId: number];
    'delivery:deliverOrderByAgentSuccessfully': [];
    /** Nothing was written. With a reason, the order isn't the agent's to deliver any more. */
    'delivery:orderNotUpdated': [reason?: string];
  }
  interface StoredValues {
    /** The visible numbers of the agent's own working list, the one entered last first. */
    deliveryAgentOrdersList: number[];
  }
}
