// On which days the shop brings orders, and in which of its windows. Whatever lets somebody choose one asks here, and so does the
// store before it takes the order. All times are as the shop's clock shows them.
import {
  dayInMs,
  isSameSpan,
  startOfDay,
  minuteInMs,
  timeOfDay,
  type TimeSpan,
  timesOf,
  weekdays,
} from './clock.ts';
import { isStorePickup, isSubscriptionOrMembership } from './supplied-lines.ts';

const hour = 60 * minuteInMs;

/** What the staff have set for a window on one day. */
export interface TimeSlotLimit extends TimeSpan {
  active?: boolean;
  orderLimit?: number;
  /** So many have come already. */
  orderCreated?: number;
}

/** The part of the delivery settings that says when the shop brings orders, with those of a way of delivery. */
export interface DeliveryTimes {
  isDeliverySchedule?: boolean;
  isDeliveryScheduleMandatory?: boolean;
  /** Names of weekdays. */
  deliveryDays?: string[];
  timeSchedules?: TimeSpan[];
  maxDaysOfDelivery?: number;
  /** The notice that it needs. */
  minHrs?: number | null;
  allowSameDayDelivery?: boolean;
  /** From then on ("08:30 PM") it brings nothing more on the same day. */
  lastDeliveryTime?: string;
  isStoreDelivery?: { isActive?: boolean };
}

/** Whether customers choose when an order comes. */
export const canChooseDeliveryTime = (rules: DeliveryTimes): boolean =>
  rules.isDeliverySchedule === true &&
  rules.isStoreDelivery?.isActive !== false &&
  (rules.deliveryDays ?? []).length > 0 &&
  (rules.timeSchedules ?? []).length > 0;

/** Whether they have to. */
export const isTimeRequired = (rules: DeliveryTimes): boolean =>
  rules.isDeliveryScheduleMandatory === true && canChooseDeliveryTime(rules);

interface Wishes {
  products: { orderType?: string }[];
  storePickupObj?: { charges?: number };
  instantDelivery?: { isActive?: boolean };
  estimatedDeliveryTime?: string;
}

/** Whether they have to for this order: it is brought, and nothing else has been said of when. */
export const mustChooseDeliveryTime = (rules: DeliveryTimes, order: Wishes): boolean =>
  isTimeRequired(rules) &&
  !isStorePickup(order) &&
  !order.products.every(isSubscriptionOrMembership) &&
  !order.instantDelivery?.isActive &&
  !order.estimatedDeliveryTime;

const hasRoom = ({ active = true, orderLimit = Infinity, orderCreated = 0 }: TimeSlotLimit) =>
  active && orderLimit > orderCreated;

/**
 * The windows in which an order can still come on a day. None are left when it is too late for all of them; undefined on a day
 * on which the shop brings nothing, or has no room for more.
 */
export function availableTimeSlots(
  rules: DeliveryTimes,
  day: number,
  now: number,
  limits: TimeSlotLimit[] = [],
): TimeSpan[] | undefined {
  if (!canChooseDeliveryTime(rules)) return undefined;
  const { deliveryDays = [], timeSchedules = [], maxDaysOfDelivery = 0, minHrs } = rules;
  const { allowSameDayDelivery, lastDeliveryTime = '' } = rules;
  const [start, today] = [startOfDay(day), startOfDay(now)];
  const isServed =
    start === today
      ? allowSameDayDelivery === true && !(now - today >= timeOfDay(lastDeliveryTime))
      : start > today &&
        start <= today + maxDaysOfDelivery * dayInMs &&
        deliveryDays.includes(weekdays[new Date(start).getUTCDay()]!);
  const notice = now - (now % hour) + (minHrs ?? 0) * hour;
  const earliest = notice - (notice % hour);
  const withRoom = timeSchedules.filter((window) =>
    limits.every((limit) => !isSameSpan(limit, window) || hasRoom(limit)),
  );
  if (!isServed || start + dayInMs <= earliest || withRoom.length === 0) return undefined;
  return withRoom.filter((window) => {
    const times = timesOf(window);
    return start + times.start >= earliest && start + times.end > now;
  });
}
