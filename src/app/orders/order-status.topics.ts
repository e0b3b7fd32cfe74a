import type { StoredUser } from '../account/user';
import type { Order, PaymentMode, StoredOrder } from './order';

declare global {
  interface BusTopics {
    // Orders are asked for by their visible number.
    'user:getOrderDetailsWithOrderId': [orderId: number];
    /** Empty when there is no such order, or it is another customer's. */
    'user:publishOrderDetailsWithOrderId': [orders: StoredOrder[]];
    /** The signed-in person's without a uid; answered again after each change. */
    'user:getAllOrdersOfUser': [uid?: string];
    'user:publishAllOrdersOfUser': [orders: StoredOrder[]];
    'user:noOrderHistoryOfUser': [];

    'user:rejectOrderByAdmin': [orderId: number];
    'user:rejectedOrderSuccessfully': [];
    'user:confirmOrderByAdmin': [orderDetails: Order, orderId: number];
    'user:confirmedOrderSuccessfully': [];
    'user:cancelOrderByAdmin': [orderId: number, cancelReason: string];
    'user:cancelledOrderSuccessfully': [];
    'user:dispatchOrderByAdmin': [orderId: number, message: string];
    'user:dispatchedOrderSuccessfully': [];
    'user:deliverOrderByAdmin': [orderId: number];
    'user:deliveredOrderSuccessfully': [];
    'user:returnOrderByAdmin': [orderId: number, refundAmount: number, order: StoredOrder];
    'user:returnedOrderSuccessfully': [];
    'user:returnedOrderFailure': [];
    'user:cancelOrderByUser': [orderId: number, cancelReason: string];
    'user:cancelledOrderByUserSuccessfully': [];
    'user:setPaymentModeOfOrderByUser': [paymentMode: PaymentMode, orderId: number];
    'user:setPaymentModeOfOrderByUserSuccessfully': [];
    /** None of the above was written; the reason is for the person, when there is one to tell. */
    'user:orderNotUpdated': [reason?: string];

    /** Answered again after each change. */
    'user:getAllDeliveryAgents': [];
    'user:publishAllDeliveryAgents': [agents: StoredUser[]];
    'user:noDeliveryAgents': [];
    'user:assignDeliveryAgent': [agentId: string, orderId: number];
    'user:assignDeliveryAgentSuccess': [];
  }
}
