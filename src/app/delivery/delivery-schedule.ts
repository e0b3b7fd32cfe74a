import { type TimeSpan, toLocalTime } from '../../../common/clock.ts';
import { availableTimeSlots, type DeliveryTimeRules } from '../../../common/delivery-times.ts';
import { addDays, isSameDay, noonOf, timeSlotDayId } from '../core/language/dates';
import type { ManageSlotsDay } from './delivery-settings';

/** A day on which the store delivers. */
export interface DeliveryDay {
  date: Date;
  /** The time slots that can still be chosen. Empty if it is too late for all of them. */
  freeSlots: TimeSpan[];
}

/**
 * Returns all delivery days under these rules, with the time slots that can be chosen at the time `now`. `bookedSlot` is where the
 * order already has a place.
 */
export function availableDeliveryDays(
  rules: DeliveryTimeRules,
  now: Date,
  limits: (ManageSlotsDay & { id: string })[] = [],
  bookedSlot?: { day?: string; time?: TimeSpan },
): DeliveryDay[] {
  const today = noonOf(now);
  const days = Array.from({ length: (rules.maxDaysOfDelivery ?? 0) + 1 }, (_, daysAhead) =>
    addDays(today, daysAhead),
  );
  return days.flatMap((date) => {
    const day = timeSlotDayId(date);
    const slots = limits.find(({ id }) => id === day)?.slots;
    const bookedTime = bookedSlot?.day === day ? bookedSlot.time : undefined;
    const freeSlots = availableTimeSlots(
      rules,
      toLocalTime(date),
      toLocalTime(now),
      slots,
      bookedTime,
    );
    return freeSlots ? [{ date, freeSlots }] : [];
  });
}

/** Whether the time slot can be chosen on this date, or on any day if `date` is missing. */
export const isSlotAvailable = (days: DeliveryDay[], timeSlot: TimeSpan, date?: Date): boolean =>
  days.some((day) => (!date || isSameDay(day.date, date)) && day.freeSlots.includes(timeSlot));
