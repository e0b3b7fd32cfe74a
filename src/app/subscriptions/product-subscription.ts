import { isDayOver } from '../../../common/clock.ts';
import type { SubscriptionRecord } from '../../../common/records.ts';
import { type Moment, toDate } from '../core/language/dates';

export type ProductSubscription = SubscriptionRecord<Moment> & { id: string };

export const datesOfMonth = Array.from({ length: 31 }, (_, day) =>
  String(day + 1).padStart(2, '0'),
);

/** The first of its orders' days that lies after today. */
export function getNextDate(
  { ordersAt }: Pick<ProductSubscription, 'ordersAt'>,
  now: Date,
  zone?: string,
): Moment | undefined {
  return ordersAt.find((day) => isDayOver(now, toDate(day)!, zone));
}

/** Neither holds when the store has made more orders than were bought. */
export const isCompleted = ({ orderCreated, totalDeliveries }: ProductSubscription): boolean =>
  orderCreated === totalDeliveries;
export const isInProgress = ({ orderCreated, totalDeliveries }: ProductSubscription): boolean =>
  orderCreated === undefined || orderCreated < totalDeliveries;

/** What is paused or unpaid has no next day. */
export const isRunning = (subscription: ProductSubscription): boolean =>
  isInProgress(subscription) && subscription.active && subscription.payment.completed !== false;

/** The list after one of its subscriptions was paused or resumed. */
export const withToggledSubscription = (
  subscriptions: ProductSubscription[] | undefined,
  toggled: ProductSubscription,
): ProductSubscription[] | undefined =>
  subscriptions?.map((one) => (one.id === toggled.id ? { ...one, active: !toggled.active } : one));
