const NEWS: Record<string, string> = {
  PaymentMsg: 'paid',
  PaymentRequest: 'please pay',
  deliveryStarted: 'on its way',
};

/** An order notice in one line, for push notices and the store's inbox. */
export const noticeLine = (orderId: number | string | undefined, status = ''): string =>
  `Order ${orderId}: ${NEWS[status] ?? status}`;
