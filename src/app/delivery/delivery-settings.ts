import { isSameSpan, type TimeSpan } from '../../../common/clock.ts';
import type { DeliveryTimes } from '../../../common/delivery-times.ts';
import type { DeliveryRules } from '../../../common/money.ts';
import { formatForRecord } from '../core/language/dates';

/** A delivery window; the two texts ("09:00 AM") are its identity. */
export type TimeSchedule = TimeSpan;

/**
 * The window between two times of day, if it can join those that are listed: it ends after it starts, at midnight at the
 * latest, and is there once.
 */
export function createTimeSlot(
  start: string | Date,
  end: string | Date,
  listed: TimeSchedule[],
): TimeSchedule | undefined {
  const [from, to] = [formatForRecord(start, 'HH:mm'), formatForRecord(end, 'HH:mm')];
  const isWindow = from !== '' && to !== '' && (from < to || to === '00:00');
  const window = { start: formatForRecord(start, 'hh:mm A'), end: formatForRecord(end, 'hh:mm A') };
  return isWindow && !listed.some((other) => isSameSpan(other, window)) ? window : undefined;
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
export interface DeliverySettings extends DeliveryRules, DeliveryTimes {
  // Kept by the store's owner.
  isStoreDelivery?: { isActive: boolean; estimatedTime?: number };
  instantDelivery?: { isActive: boolean; time?: number };
}

/** What customers choose by. The pincodes, maybe thousands, stay in the store, which decides by them. */
export type DeliveryChoiceRules = Omit<DeliverySettings, 'deliveryPincodes'>;

/** Another way of delivery that the store offers, `features/delivery/custom/{id}`; the id is its name. */
export type CustomDeliveryOption = DeliverySettings & { id: string };

/** A date's slots as the staff edit them: those of windows that still exist, then a closed one for each new window. */
export const editableSlots = (
  windows: TimeSchedule[],
  stored: DeliverySlot[] = [],
): DeliverySlot[] => [
  ...stored.filter((slot) => windows.some((window) => isSameSpan(window, slot))),
  ...windows
    .filter((window) => !stored.some((slot) => isSameSpan(slot, window)))
    .map(({ start, end }) => ({ start, end, active: false, orderLimit: 0, orderCreated: 0 })),
];
