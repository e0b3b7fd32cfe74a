import { latinDigits } from '../../../../../common/digits.ts';
import type { NumberInput, SettingsInput } from '../../../../../common/settings.ts';
import { weekdays } from '../../../../../common/clock.ts';
import { formatForRecord, timeOn } from '../../../core/language/dates';
import { formValues } from '../../../core/forms/form-values';
import { isDeepEqual } from '../../../core/data/merge';
import type { DeliverySettings } from '../../delivery-settings';

/** What the store's people edit of the delivery settings. */
export type DeliveryForm = Required<
  Omit<
    SettingsInput<DeliverySettings>,
    | 'availableLocations'
    | 'instantDelivery'
    | 'isStoreDelivery'
    | 'lastDeliveryTime'
    | 'maxDaysOfDelivery'
  >
> & { lastDeliveryTime: string | Date; maxDaysOfDelivery: number | null };

export const newPincode = {
  pincode: '',
  cost: '0',
  active: true,
  minAmnt: null,
  freeDeliveryAmnt: null,
};

/** Nobody plans further ahead, and every date is gone through at each checkout. */
const mostDays = 365;

/** The form as it opens. Without settings, for a store that was never set up. */
export function toDeliveryForm(stored: DeliverySettings | undefined, now: Date): DeliveryForm {
  const { deliveryByWeight, deliveryPincodes = [newPincode], lastDeliveryTime } = stored ?? {};
  const opening: DeliveryForm = {
    defaultDeliveryAmt: '',
    freeDeliveryAmt: '',
    isStorePickup: false,
    storePickupCharges: '',
    isKmBasedDelivery: false,
    chargesPerKm: '',
    maxDeliveryOfKm: '',
    deliveryByWeight: { active: false, cost: 0, baseWeight: 0, baseCost: 0 },
    isDeliverySchedule: false,
    isDeliveryScheduleMandatory: false,
    deliveryDays: [],
    timeSchedules: [],
    maxDaysOfDelivery: null,
    minHrs: null,
    allowSameDayDelivery: false,
    lastDeliveryTime: now,
    isAllowAllPincodes: true,
    deliveryPincodes: [],
  };
  return formValues(opening, {
    ...stored,
    deliveryByWeight: formValues(opening.deliveryByWeight, deliveryByWeight),
    // Copies: the form writes into its rows.
    deliveryPincodes: deliveryPincodes.map((row) => ({ ...newPincode, ...row })),
    lastDeliveryTime: lastDeliveryTime === undefined ? now : (timeOn(now, lastDeliveryTime) ?? ''),
  });
}

/** Amounts are stored as texts. */
const amount = (typed: NumberInput): string => String(typed ?? '');

/** The settings as they are stored. */
export const toDeliverySettings = (form: DeliveryForm): SettingsInput<DeliverySettings> => ({
  ...form,
  defaultDeliveryAmt: amount(form.defaultDeliveryAmt),
  freeDeliveryAmt: amount(form.freeDeliveryAmt),
  storePickupCharges: amount(form.storePickupCharges),
  chargesPerKm: amount(form.chargesPerKm),
  maxDeliveryOfKm: amount(form.maxDeliveryOfKm),
  deliveryByWeight: { ...form.deliveryByWeight, cost: amount(form.deliveryByWeight.cost) },
  deliveryDays: weekdays.filter((day) => form.deliveryDays.includes(day)),
  maxDaysOfDelivery: Math.min(Math.floor(form.maxDaysOfDelivery ?? 0), mostDays) || 14,
  minHrs: form.minHrs || null,
  lastDeliveryTime: formatForRecord(form.lastDeliveryTime, 'hh:mm A'),
  // A row that nobody has begun is none.
  deliveryPincodes: form.deliveryPincodes
    .filter((row) => !isDeepEqual(row, newPincode))
    .map((row) => ({
      ...row,
      pincode: latinDigits(`${row.pincode}`).trim(),
      cost: amount(row.cost),
    })),
});
