// What clients send is checked here before anything else sees it.
import { isPlain } from '../../common/plain.ts';
import type { Fields } from '../db.ts';
import type { Line } from '../records.ts';
import { CallError } from './function.ts';

export const senseless = (what: string) =>
  new CallError('invalid-argument', `${what} is missing or wrong.`);

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A record as it was sent, without its empty fields: on the way, absent becomes null. */
export function record<T = Fields>(value: unknown, what = 'The argument'): Partial<T> {
  if (!isRecord(value)) throw senseless(what);
  return withoutNulls(value) as Partial<T>;
}

function withoutNulls(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNulls);
  if (!isPlain(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([, item]) => item !== null)
      .map(([name, item]) => [name, withoutNulls(item)]),
  );
}

/** Of lines, regions and the like: 500 are more than any cart holds, and all that the work for each of them may take. */
export function list<T = unknown>(value: unknown, what: string): T[] {
  if (!Array.isArray(value) || value.length > 500) throw senseless(what);
  return value as T[];
}

/** Whether the text names one document, and can't lead to another place. */
export const isId = (value: unknown): value is string =>
  // oxlint-disable-next-line no-control-regex
  typeof value === 'string' && /^(?!\.{1,2}$)(?!__.*__$)[^/\u0000-\u001f]{1,200}$/.test(value);

export function id(value: unknown, what: string): string {
  if (!isId(value)) throw senseless(what);
  return value;
}

export function text(value: unknown, what: string, longest = 500): string {
  if (typeof value !== 'string' || value.length > longest) throw senseless(what);
  return value;
}

/** These texts of a record, and nothing else that came with them. */
export function texts<Name extends string>(value: unknown, names: Name[]): Record<Name, string> {
  const sent = record(value);
  return Object.fromEntries(names.map((name) => [name, text(sent[name] ?? '', name)])) as Record<
    Name,
    string
  >;
}

/** In letters: two addresses, a time and a few words. Lists show twenty at once. */
export const LONGEST_WISH = 20_000;

/**
 * A record that others will read: an endless text anywhere in it, or thousands of small ones, would bury all the rest. Only
 * descriptions, copied from the store's own goods, may be long.
 */
export function readable<T>(value: T, what: string, longest = 100_000): T {
  text(JSON.stringify(value) ?? '', what, longest);
  JSON.stringify(value, (name, item: unknown) =>
    typeof item === 'string' ? text(item, what, name === 'description' ? 50_000 : 5000) : item,
  );
  return value;
}

/** The database's times travel as a record of seconds. */
export function withTimes(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withTimes);
  if (!isRecord(value)) return value;
  const { seconds, nanoseconds } = value;
  if (typeof seconds === 'number' && typeof nanoseconds === 'number') {
    return new Date(seconds * 1000 + nanoseconds / 1_000_000);
  }
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, withTimes(item)]));
}

/** Some callers send numbers as text. */
export function number(value: unknown, what: string): number {
  const amount = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  if (typeof amount !== 'number' || !Number.isFinite(amount)) throw senseless(what);
  return amount;
}

/** Of money, within what the access rules take too. */
export function amount(value: unknown, what: string): number {
  const sum = number(value, what);
  if (sum < 0 || sum > 1e12) throw senseless(what);
  return sum;
}

export function position(value: unknown): { lat: number; lng: number } {
  const { lat, lng } = record(value, 'The position');
  return { lat: number(lat, 'The latitude'), lng: number(lng, 'The longitude') };
}

/** Cart or order lines. */
export function lines(value: unknown): Line[] {
  return list(value, 'The list of products').map((item) => {
    const line = record<Line>(item, 'A product');
    const { quantity, price, mrpPrice, gst, shippingWt, addOns } = line;
    const { couponDiscount, membershipDiscount } = line;
    const rest = [
      mrpPrice,
      gst,
      shippingWt,
      addOns?.totalPrice,
      couponDiscount,
      membershipDiscount,
    ];
    const amounts = [quantity, price, ...rest.map((amount) => amount ?? 0)];
    if (!amounts.every((amount) => Number.isFinite(amount) && amount! >= 0)) {
      throw senseless('An amount of a product');
    }
    return line as Line;
  });
}
