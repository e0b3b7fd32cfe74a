import { isDayOver } from '../../../common/clock.ts';
import type { SubscriptionRecord } from '../../../common/records.ts';
import { type DateLike, toDate } from '../core/language/dates';

export type ProductSubscription = SubscriptionRecord<DateLike> & { id: string };

export const datesOfMonth = Array.from({ length: 31 }, (_, day) =>
  String(day + 1).padStart(2, '0'),
);

/** Returns the first entry of `ordersAt` that is after today, even if a later entry has an earlier date. */
export function getNextDate(
  { ordersAt }: Pick<ProductSubscription, 'ordersAt'>,
  now: Date,
  zone?: string,
): DateLike | undefined {
  return ordersAt.find((day) => isDayOver(now, toDate(day)!, zone));
}

/** If the server created more orders than the customer bought, both `isCompleted` and `hasDeliveriesLeft` are false. */
export const isCompleted = ({ orderCreated, totalDeliveries }: ProductSubscription): boolean =>
  orderCreated === totalDeliveries;
export const hasDeliveriesLeft = ({
  orderCreated,
  totalDeliveries,
}: ProductSubscription): boolean => orderCreated === undefined || orderCreated < totalDeliveries;

/** Whether there will be another delivery. Paused and unpaid subscriptions have none. */
export const isSubscriptionRunning = (subscription: ProductSubscription): boolean =>
  hasDeliveriesLeft(subscription) &&
  subscription.active &&
  subscription.payment.completed !== false;

/** Returns the list after one of its subscriptions was paused or resumed. */
export const toggleSubscription = (
  subscriptions: ProductSubscription[] | undefined,
  toggledSubscription: ProductSubscription,
): ProductSubscription[] | undefined =>
  subscriptions?.map((one) =>
    one.id === toggledSubscription.id ? { ...one, active: !toggledSubscription.active } : one,
  );
