import type { DeliveryRules } from '../../../common/money.ts';
import { writeDate } from '../core/dates';

/** A delivery window; the two texts ("09:00 AM") are its identity. */
export interface TimeSchedule {
  start: string;
  end: string;
}

/**
 * The window between two times of day, if it can join those that are listed: it ends after it starts, at midnight at the
 * latest, and is there once.
 */
export function newWindow(
  start: string | Date,
  end: string | Date,
  listed: TimeSchedule[],
): TimeSchedule | undefined {
  const [from, to] = [writeDate(start, 'HH:mm'), writeDate(end, 'HH:mm')];
  const isWindow = from !== '' && to !== '' && (from < to || to === '00:00');
  const window = { start: writeDate(start, 'hh:mm A'), end: writeDate(end, 'hh:mm A') };
  return isWindow && !listed.some((other) => isSame(other, window)) ? window : undefined;
}

/** One window of one date. */
export interface DeliverySlot extends TimeSchedule {
  active: boolean;
  orderLimit: number;
  /** Counted by the store as orders are placed. */
  orderCreated: number;
}

/** The slots of one date; the id is its day text. */
export interface ManageSlotsDay {
  slots: DeliverySlot[];
}

/** All that the store says about deliveries, `features/delivery`; its charges are told with `DeliveryRules`. */
export interface DeliverySettings extends DeliveryRules {
  isStorePickup?: boolean;
  storePickupCharges?: number;
  isDeliverySchedule?: boolean;
  isDeliveryScheduleMandatory?: boolean;
  /** English day names, Sunday first. */
  deliveryDays?: string[];
  timeSchedules?: TimeSchedule[];
  maxDaysOfDelivery?: number;
  /** The notice that the store needs before a delivery. */
  minHrs?: number | null;
  allowSameDayDelivery?: boolean;
  /** The last time of day ("08:30 PM") at which today is still offered. */
  lastDeliveryTime?: string;

  // Kept by the store's owner.
  isStoreDelivery?: { isActive: boolean; estimatedTime?: number };
  instantDelivery?: { isActive: boolean; time?: number };
}

/** What customers choose by. The pincodes, maybe thousands, stay in the store, which decides by them. */
export type DeliveryChoiceRules = Omit<DeliverySettings, 'deliveryPincodes'>;

/** Another way of delivery that the store offers, `features/delivery/custom/{id}`; the id is its name. */
export type CustomDeliveryOption = DeliverySettings & { id: string };

export const isSame = (one: TimeSchedule, other: TimeSchedule) =>
  one.start === other.start && one.end === other.end;

/** Whether a window takes orders on the date whose slots these are. */
export const isWindowOpen = (window: TimeSchedule, slots: DeliverySlot[] = []): boolean =>
  slots.every(
    (slot) => !isSame(slot, window) || (slot.active && slot.orderLimit > slot.orderCreated),
  );

/** A date's slots as the staff edit them: those of windows that still exist, then a closed one for each new window. */
export const slotsOf = (windows: TimeSchedule[], stored: DeliverySlot[] = []): DeliverySlot[] => [
  ...stored.filter((slot) => windows.some((window) => isSame(window, slot))),
  ...windows
    .filter((window) => !stored.some((slot) => isSame(slot, window)))
    .map(({ start, end }) => ({ start, end, active: false, orderLimit: 0, orderCreated: 0 })),
];
