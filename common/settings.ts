// Settings come from forms, from the database's own pages and from import tools, and some of these store "10" for 10.
// Everything that reads settings reads them through here, so that no formula has to think of it.
import { isPlain } from './plain.ts';

/** Switches that are on as long as the shop says nothing, by the document they stand in. All others are off then. */
const ON_AT_FIRST: Record<string, Record<string, true>> = {
  'features/bestsellers': { isActive: true },
  'features/delivery': { isAllowAllPincodes: true },
  'payment/info': { generateInvoice: true, isCod: true, isGstApplicable: true },
  'settings/store': { doPaymentInCod: true, verifyDeliveryOtp: true },
  'settings/wallet': { active: true },
};

/** The fields of all settings that are amounts, limits or counts. */
const NUMBERS = new Set(
  [
    // settings/environment
    'scrollLimit usersScrollLimit shopProductsLimit broadcastLimit qtyLeft',
    'orderUploadedDocImgsLimit productImageLimit timeToUpdateAgentLocation',
    // charges, fees and benefits, wherever they stand
    'charge maxCharge price discountedPrice discount maxDiscount months deliveryFreeAmount',
    'orderAmount lat lng',
    // payment/info
    'defaultGst minOrderAmount maxOrderAmount codPercentage',
    // features/delivery and features/pickDrop
    'defaultDeliveryAmt freeDeliveryAmt storePickupCharges chargesPerKm costPerKm maxDeliveryOfKm',
    'cost baseWeight baseCost minAmnt freeDeliveryAmnt gst maxDaysOfDelivery minHrs estimatedTime',
    'time orderLimit orderCreated',
    // settings/wallet, settings/referral, settings/subscription and features/multiVendor
    'maxUserWalletAmnt minOrderAmnt maxWalletAmntPerOrder newUserWalletAmnt cashback perUser',
    'friendCashback referrerCashback referrerCashbackPercent cashbackCount min max',
    'appointmentSlotLimit',
  ].flatMap((names) => names.split(' ')),
);

/** Digits that are no number. */
const TEXTS = new Set(['pincode', 'storePhone', 'whatsappNumber']);

const SWITCHES: Record<string, boolean> = { true: true, false: false };

/** A number that may come from a form: empty text and null are none. */
export type Typed = number | string | null | undefined;

/** Settings as a form holds them, and as some are stored. */
export type AsTyped<Settings> = Settings extends number
  ? Typed
  : Settings extends (infer Item)[]
    ? AsTyped<Item>[]
    : Settings extends object
      ? { [Field in keyof Settings]: AsTyped<Settings[Field]> }
      : Settings;

/** A number that may have been typed; undefined when there is none. */
export function typedNumber(value: unknown): number | undefined {
  if (typeof value === 'string' ? value.trim() === '' : typeof value !== 'number') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** A record of settings with each amount, limit and switch as what it is. Amounts that are empty are undefined. */
export const settingsFrom = <T>(stored: unknown): T => valueOf('', stored) as T;

/** What holds in the shop by this document; undefined when it isn't there and nothing holds without it. */
export function settingsAt<T>(path: string, stored: object | undefined): T | undefined {
  const onAtFirst = ON_AT_FIRST[path];
  return stored || onAtFirst
    ? ({ ...onAtFirst, ...settingsFrom<object>(stored ?? {}) } as T)
    : undefined;
}

function valueOf(name: string, value: unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => valueOf(name, item));
  if (isPlain(value)) {
    return Object.fromEntries(
      Object.entries(value).map(([field, item]) => [field, valueOf(field, item)]),
    );
  }
  if (typeof value === 'string' && Object.hasOwn(SWITCHES, value)) return SWITCHES[value];
  if (name === 'defaultCountryCode') {
    const digits = String(value).replace(/\D/g, '');
    return digits ? `+${digits}` : undefined;
  }
  if (typeof value === 'number') {
    // Minutes, whose seconds nobody would write.
    if (name === 'cancelTimeForUser') return `${value}:0`;
    if (TEXTS.has(name)) return String(value);
  }
  return NUMBERS.has(name) && typeof value !== 'boolean' ? typedNumber(value) : value;
}
