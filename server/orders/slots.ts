// Delivery windows take so many orders; each order counts in the one that it has chosen.
import { settingsFrom } from '../../common/settings.ts';
import { dayText, isoDay, minuteAt, minutesOf, weekday } from '../days.ts';
import type { Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import type { Slot } from './ledger.ts';

interface Window {
  start: string;
  end: string;
  active?: boolean;
  orderLimit?: number;
  orderCreated?: number;
}

/** When the store brings orders at a time of the customer's choice. */
export interface ScheduleRules {
  isDeliverySchedule?: boolean;
  deliveryDays?: string[];
  timeSchedules?: Window[];
  maxDaysOfDelivery?: number;
  /** The notice that it needs. */
  minHrs?: number | null;
  allowSameDayDelivery?: boolean;
  /** From then on it brings nothing more on the same day. */
  lastDeliveryTime?: string;
}

export interface Day {
  slots: Window[];
}

const isSame = (one: Window, other: Window) => one.start === other.start && one.end === other.end;

export function slotOf({ scheduledDate, scheduledTime }: Order, zone: string): Slot | undefined {
  if (!(scheduledDate instanceof Date) || !scheduledTime || !scheduledTime.start) return undefined;
  const { start, end } = scheduledTime;
  return { day: dayText(scheduledDate, zone), start, end };
}

const oneDay = 24 * 60;

/** Whether the store still brings orders in the window that this one has chosen. */
export function hasOpenWindow(host: Host, order: Order, rules: ScheduleRules): boolean {
  const { scheduledDate: date, scheduledTime: time } = order;
  if (!(date instanceof Date) || !time || !time.start) return true;
  const { deliveryDays = [], timeSchedules = [], maxDaysOfDelivery = 0, minHrs } = rules;
  const { isDeliverySchedule, allowSameDayDelivery, lastDeliveryTime } = rules;
  if (!isDeliverySchedule || !timeSchedules.some((window) => isSame(window, time))) return false;
  const now = host.now();
  const days = (Date.parse(isoDay(date, host.zone)) - Date.parse(isoDay(now, host.zone))) / 864e5;
  const minute = minuteAt(now, host.zone);
  const earliest = minute - (minute % 60) + (minHrs ?? 0) * 60;
  if (days * oneDay + minutesOf(time.start) < earliest - (earliest % 60)) return false;
  if (days > 0) return days <= maxDaysOfDelivery && deliveryDays.includes(weekday(date, host.zone));
  return allowSameDayDelivery === true && !(minute >= minutesOf(lastDeliveryTime ?? ''));
}

/**
 * Reads the days of both slots, and whether the second one has room for one more; `write` then moves the order's count from
 * one to the other.
 */
export async function prepareSlotChange(
  documents: Transaction,
  from: Slot | null | undefined,
  to: Slot | null | undefined,
): Promise<{ hasRoom: boolean; write: () => void }> {
  const moves = [
    { slot: from, by: -1 },
    { slot: to, by: 1 },
  ];
  const days = await Promise.all(
    [...new Set(moves.flatMap(({ slot }) => slot?.day ?? []))].map(async (day) => {
      const found = await documents.get(`features/delivery/manageSlots/${day}`);
      return found && { ...found, data: settingsFrom<Day>(found.data) };
    }),
  );
  const isMoved = to && !(from?.day === to.day && isSame(from, to));
  const chosen =
    isMoved && days.find((day) => day?.id === to.day)?.data.slots.find((slot) => isSame(slot, to));
  const { active = true, orderLimit = Infinity, orderCreated = 0 } = chosen || {};
  return {
    hasRoom: active && orderLimit > orderCreated,
    write() {
      for (const day of days) {
        if (!day) continue;
        const slots = day.data.slots.map((slot) => {
          const change = moves
            .filter(({ slot: moved }) => moved?.day === day.id && isSame(moved, slot))
            .reduce((sum, { by }) => sum + by, 0);
          return change === 0
            ? slot
            : { ...slot, orderCreated: Math.max(0, (slot.orderCreated ?? 0) + change) };
        });
        documents.update(day.path, { slots });
      }
    },
  };
}

/** A window that the staff limit for the first time counts the orders that it has already. */
export async function countEarlier(host: Host, path: string, known: Window[]): Promise<void> {
  await host.db.transaction(async (documents) => {
    const day = await documents.get<Day>(path);
    if (!day || day.data.slots.every((slot) => known.some((other) => isSame(other, slot)))) return;
    const books = await documents.query<{ slot: Slot }>('ledger', {
      where: [['slot.day', '==', day.id]],
    });
    const slots = day.data.slots.map((slot) => {
      if (known.some((other) => isSame(other, slot))) return slot;
      const orderCreated = books.filter(({ data }) => isSame(data.slot, slot)).length;
      return { ...slot, orderCreated };
    });
    documents.update(path, { slots });
  });
}
