declare global {
  interface BusTopics {
    'user:completeOrder': [uid: string, oid: string];
    'user:completeOrderSuccess': [];
    /** Of the signed-in customer, as in the next. */
    'user:cancelOrder': [oid: string];
    'user:cancelOrderSuccess': [];
    'user:deletePrdouctFromChatAndOrders': [orderId: string, msgId: string, productId: string];
    'user:deleteProductSuccesss': [];
  }
}
export {};
