const NEWS: Record<string, string> = {
  PaymentMsg: 'Paid',
  PaymentRequest: 'Please pay',
  deliveryStarted: 'On its way',
};

/** An order notice in one line, for push notices and the store's inbox. */
export const notificationText = (orderId: number | string | undefined, status = ''): string =>
  `Order ${orderId}: ${NEWS[status] ?? status}`;

/** The number and the state that such a line tells; nothing for other texts. */
export function readNotice(line: string): { orderId: string; status: string } | undefined {
  const [, orderId, news] = /^Order (\d+): ([\w ]+)$/.exec(line) ?? [];
  if (!orderId || !news) return undefined;
  // Older records write "paid", newer ones "Paid".
  const isNews = (known: string) => NEWS[known].toLowerCase() === news.toLowerCase();
  const status = Object.keys(NEWS).find(isNews) ?? news;
  return { orderId, status };
}
