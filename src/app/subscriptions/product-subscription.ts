import type { PlanType } from '../../../common/line-price.ts';
import type { SubscriptionSchedule } from '../cart/subscription-plan';
import { type Moment, addDays, toDate } from '../core/dates';

/** How many deliveries, weeks or months customers may choose. */
export interface DeliveryBounds {
  min: number;
  max: number;
}

/** What the store offers, `settings/subscription`. */
export interface SubscriptionSettings {
  isActive?: boolean;
  isCashAllowed?: boolean;
  dailyDeliveries: DeliveryBounds;
  weeklyDeliveries: DeliveryBounds;
  monthlyDeliveries: DeliveryBounds;
}

export interface SubscriptionPayment {
  /** "cash", for which there is nothing more, or a payment provider's name. */
  mode: string | null;
  completed?: boolean;
  /** What the gateway answered. */
  details?: object | null;
  status?: 'pending' | 'completed' | 'failed';
}

/** A repeating delivery, `subscriptions/{id}`. */
export interface ProductSubscription extends SubscriptionSchedule {
  id: string;
  createdAt: Moment;
  user: { id: string; name: string };
  payment: SubscriptionPayment;

  // written by the store
  userId?: string;
  userName?: string;
  /** The days of its orders, and how many of these were made. */
  ordersAt?: Moment[];
  orderCreated?: number;
}

export const datesOfMonth = Array.from({ length: 31 }, (_, day) =>
  String(day + 1).padStart(2, '0'),
);

/** Without settings the store has set no bounds. */
export const countBounds = (
  settings: SubscriptionSettings | undefined,
  type: PlanType,
): DeliveryBounds => settings?.[`${type}Deliveries`] ?? { min: 1, max: Infinity };

/** The first of its orders' days that lies after today. */
export function getNextDate(
  { ordersAt = [] }: Pick<ProductSubscription, 'ordersAt'>,
  now = new Date(),
): Moment | undefined {
  const tomorrow = addDays(now, 1).setHours(0, 0, 0, 0);
  return ordersAt.find((day) => Number(toDate(day)) >= tomorrow);
}

/** Neither holds when the store has made more orders than were bought. */
export const isCompleted = ({ orderCreated, totalDeliveries }: ProductSubscription): boolean =>
  orderCreated === totalDeliveries;
export const isInProgress = ({ orderCreated, totalDeliveries }: ProductSubscription): boolean =>
  orderCreated === undefined || orderCreated < totalDeliveries;

/** The list after one of its subscriptions was paused or resumed. */
export const withToggled = (
  subscriptions: ProductSubscription[] | undefined,
  toggled: ProductSubscription,
): ProductSubscription[] | undefined =>
  subscriptions?.map((one) => (one.id === toggled.id ? { ...one, active: !toggled.active } : one));
