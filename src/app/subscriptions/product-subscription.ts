import type { AddOns } from '../../../common/add-ons.ts';
import { isOver } from '../../../common/clock.ts';
import type { PlanTerms } from '../../../common/plan.ts';
import type { ProductColor, Product } from '../catalogue/product';
import { type Moment, toDate } from '../core/dates';

export interface SubscriptionPayment {
  /** "cash", for which there is nothing more, or a payment provider's name. */
  mode: string | null;
  completed?: boolean;
  /** What the gateway answered. */
  details?: object | null;
  status?: 'pending' | 'completed' | 'failed';
}

/** A repeating delivery, `subscriptions/{id}`. The store makes it; people may only pause it. */
export interface ProductSubscription extends PlanTerms {
  id: string;
  product: Pick<Product, 'prodName' | 'coverPic'> & { color?: ProductColor };
  /** Of one delivery. */
  addOns?: AddOns;
  amountPayable: number;
  active: boolean;
  createdAt: Moment;
  userId: string;
  userName: string;
  payment: SubscriptionPayment;
  /** The days of its orders, and how many of these were made. */
  ordersAt: Moment[];
  orderCreated: number;
}

export const datesOfMonth = Array.from({ length: 31 }, (_, day) =>
  String(day + 1).padStart(2, '0'),
);

/** The first of its orders' days that lies after today. */
export function getNextDate(
  { ordersAt }: Pick<ProductSubscription, 'ordersAt'>,
  now: Date,
  zone?: string,
): Moment | undefined {
  return ordersAt.find((day) => isOver(now, toDate(day)!, zone));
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
export const withToggled = (
  subscriptions: ProductSubscription[] | undefined,
  toggled: ProductSubscription,
): ProductSubscription[] | undefined =>
  subscriptions?.map((one) => (one.id === toggled.id ? { ...one, active: !toggled.active } : one));
