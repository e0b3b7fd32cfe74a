import { type TimeSpan, toLocalTime } from '../../../common/clock.ts';
import { availableTimeSlots } from '../../../common/delivery-times.ts';
import { addDays, dayText, isSameDay, noonOf } from '../core/language/dates';
import type { DeliverySettings, ManageSlotsDay } from './delivery-settings';

/** A day on which the store still brings orders. */
export interface DeliveryDay {
  date: Date;
  /** The windows that can be chosen: none when it is too late for all of them. */
  free: TimeSpan[];
}

/** All of them, as the store offers them at this moment. */
export function availableDeliveryDays(
  rules: DeliverySettings,
  now: Date,
  limits: (ManageSlotsDay & { id: string })[] = [],
): DeliveryDay[] {
  const today = noonOf(now);
  const days = Array.from({ length: (rules.maxDaysOfDelivery ?? 0) + 1 }, (_, ahead) =>
    addDays(today, ahead),
  );
  return days.flatMap((date) => {
    const slots = limits.find(({ id }) => id === dayText(date))?.slots;
    const free = availableTimeSlots(rules, toLocalTime(date), toLocalTime(now), slots);
    return free ? [{ date, free }] : [];
  });
}

/** Whether a window can be had on that date; without one, whether it can be had at all. */
export const isSlotAvailable = (days: DeliveryDay[], window: TimeSpan, date?: Date): boolean =>
  days.some((day) => (!date || isSameDay(day.date, date)) && day.free.includes(window));
