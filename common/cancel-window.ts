import { isSubscriptionDelivery } from './supplied-lines.ts';

interface Cancellable {
  orderType?: string;
  payment?: { completed?: boolean; mode?: string | null };
}

/**
 * Whether the customer can still cancel an order. `age` is in milliseconds, `window` the store's time limit as "minutes:seconds".
 * There is no limit if `window` is empty, before the customer has agreed to pay, or for subscription deliveries: the server creates
 * those at night, so the time would be over before the customer wakes up.
 */
export function canStillCancel(order: Cancellable, age: number, window = ''): boolean {
  const { payment } = order;
  const isAgreed = payment?.completed === true || payment?.mode === 'cash';
  if (!window || !isAgreed || isSubscriptionDelivery(order)) return true;
  const [minutes = 0, seconds = 0] = window.split(':').map((part) => Number.parseInt(part, 10));
  return age / 1000 < minutes * 60 + seconds;
}
