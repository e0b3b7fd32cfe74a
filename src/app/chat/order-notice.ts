export type OrderEvent =
  | 'Confirmed'
  | 'Rejected'
  | 'Cancelled'
  | 'Dispatched'
  | 'deliveryStarted'
  | 'Delivered'
  | 'Returned'
  | 'PaymentRequest'
  | 'PaymentMsg';

/** The message that an event of an order leaves in the customer's conversation. */
export interface OrderNotice {
  type: 'order';
  status: OrderEvent;
  /** The visible order number. */
  orderId: number;
  /** "user" for what the customer did. */
  author: 'admin' | 'user';
  isRead: true;
  published: true;
  /** Only with "PaymentMsg". */
  paymentMode?: string;
  /** Both only with "deliveryStarted". */
  agentId?: string;
  deliveryLatLng?: { lat: number; lng: number };
}

export function orderNotice(
  status: OrderEvent,
  orderId: number,
  author: OrderNotice['author'] = 'admin',
): OrderNotice {
  return {
    type: 'order',
    status,
    orderId,
    author,
    isRead: true,
    published: true,
  };
}
