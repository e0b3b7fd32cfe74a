import { addDays, dayText, isSameDay, writeDate, timeOn } from '../core/dates';
import {
  type DeliverySettings,
  type ManageSlotsDay,
  type TimeSchedule,
  isWindowOpen,
} from './delivery-settings';

/** The delivery dates that a customer may choose from. */
export interface DeliverySchedule {
  dates: Date[];
  /** The hour before which no window of the first date can be met any more. */
  firstHour: number;
}

/** What the store offers at this moment. */
export function deliverySchedule(settings: DeliverySettings, now: Date): DeliverySchedule {
  const { isDeliverySchedule, deliveryDays = [], timeSchedules = [], lastDeliveryTime } = settings;
  const { maxDaysOfDelivery = 0, allowSameDayDelivery = false, minHrs } = settings;
  if (!isDeliverySchedule || deliveryDays.length === 0 || timeSchedules.length === 0) {
    return { dates: [], firstHour: 0 };
  }
  const dates = Array.from({ length: maxDaysOfDelivery }, (_, day) => addDays(now, day + 1)).filter(
    (date) => deliveryDays.includes(writeDate(date, 'dddd')),
  );
  const closing = timeOn(now, lastDeliveryTime ?? '');
  const isOpen = !closing || writeDate(now, 'HH:mm') < writeDate(closing, 'HH:mm');
  if (allowSameDayDelivery && isOpen) dates.unshift(now);

  const hour = now.getHours() + (minHrs ?? 0);
  if (hour <= 24) return { dates, firstHour: allowSameDayDelivery ? hour : 0 };
  const days = Math.floor(hour / 24);
  return { dates: dates.slice(allowSameDayDelivery ? days : days - 1), firstHour: hour % 24 };
}

/** Whether a window can still be had on the chosen date; before one is chosen, all can. */
export function isWindowOffered(
  window: TimeSchedule,
  date: Date | undefined,
  { dates, firstHour }: DeliverySchedule,
  days: (ManageSlotsDay & { id: string })[],
): boolean {
  if (!date) return true;
  const start = timeOn(date, window.start)?.getHours() ?? 0;
  const isTooSoon = isSameDay(date, dates[0]) && firstHour > start;
  return !isTooSoon && isWindowOpen(window, days.find(({ id }) => id === dayText(date))?.slots);
}
