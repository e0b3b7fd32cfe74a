const NEWS: Record<string, string> = {
  PaymentMsg: 'paid',
  PaymentRequest: 'please pay',
  deliveryStarted: 'on its way',
};

/** An order notice in one line, for push notices and the store's inbox. */
export const notificationText = (orderId: number | string | undefined, status = ''): string =>
  `Order ${orderId}: ${NEWS[status] ?? status}`;

/** The number and the state that such a line tells; nothing for other texts. */
export function readNotice(line: string): { orderId: string; status: string } | undefined {
  const [, orderId, news] = /^Order (\d+): ([\w ]+)$/.exec(line) ?? [];
  if (!orderId || !news) return undefined;
  const status = Object.keys(NEWS).find((known) => NEWS[known] === news) ?? news;
  return { orderId, status };
}
