import { addDays, dayText, isSameDay, midday, timeOn, writeDate } from '../core/dates';
import {
  type DeliverySettings,
  type ManageSlotsDay,
  type TimeSchedule,
  isWindowOpen,
} from './delivery-settings';

/** The delivery dates that a customer may choose from. */
export interface DeliverySchedule {
  dates: Date[];
  /** No window that starts before can be met any more. */
  earliest: Date;
}

/** What the store offers at this moment. */
export function deliverySchedule(settings: DeliverySettings, now: Date): DeliverySchedule {
  const { isDeliverySchedule, deliveryDays = [], timeSchedules = [], lastDeliveryTime } = settings;
  const { maxDaysOfDelivery = 0, allowSameDayDelivery = false, minHrs } = settings;
  const earliest = new Date(now);
  earliest.setHours(now.getHours() + (minHrs ?? 0), 0, 0, 0);
  if (!isDeliverySchedule || deliveryDays.length === 0 || timeSchedules.length === 0) {
    return { dates: [], earliest };
  }
  const today = midday(now);
  const dates = Array.from({ length: maxDaysOfDelivery }, (_, day) =>
    addDays(today, day + 1),
  ).filter((date) => deliveryDays.includes(writeDate(date, 'dddd')));
  const closing = timeOn(now, lastDeliveryTime ?? '');
  const isOpen = !closing || writeDate(now, 'HH:mm') < writeDate(closing, 'HH:mm');
  if (allowSameDayDelivery && isOpen) dates.unshift(today);
  return { dates: dates.filter((date) => date > earliest || isSameDay(date, earliest)), earliest };
}

/** Whether a window can still be had on the chosen date; before one is chosen, all can. */
export function isWindowOffered(
  window: TimeSchedule,
  date: Date | undefined,
  { earliest }: DeliverySchedule,
  days: (ManageSlotsDay & { id: string })[],
): boolean {
  if (!date) return true;
  const start = timeOn(date, window.start) ?? date;
  return (
    start >= earliest && isWindowOpen(window, days.find(({ id }) => id === dayText(date))?.slots)
  );
}
