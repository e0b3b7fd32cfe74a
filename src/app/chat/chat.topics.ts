import type { OrderNotice } from '../orders/order-notice';

declare global {
  interface BusTopics {
    /** Adds a message to the conversation of this customer. */
    'chat:sendMsg': [msg: OrderNotice, userId: string];
    /** Asks for the live count of the store's messages that this person hasn't read. */
    'chat:getUnreadMsgOfAdmin': [uid: string];
    'chat:publishUnreadMsgOfAdmin': [count: number];
    makeUnreadAdminMsgsZero: [];
  }
}
