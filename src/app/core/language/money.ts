import { latinDigits } from '../../../../common/digits.ts';
import type { NumberInput } from '../../../../common/settings.ts';
import { localeFor } from './translated-dates';
import { isolateDirection, language } from './language';

/** The whole number at an amount's start; nothing, an empty field and other text count as 0. */
export const wholeAmount = (amount?: NumberInput): number =>
  Number.parseInt(String(amount ?? ''), 10) || 0;

const formats = new Map<string, Intl.NumberFormat>();

function formatOf(currencyCode: string): Intl.NumberFormat {
  const key = language() + currencyCode;
  const known = formats.get(key);
  if (known) return known;
  // Some phones don't know all languages, and no phone a currency that has been misspelled.
  const format = new Intl.NumberFormat([localeFor(language()), 'en'], {
    style: 'currency',
    currency: /^[A-Z]{3}$/i.test(currencyCode) ? currencyCode : 'XXX',
    currencyDisplay: 'narrowSymbol',
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  formats.set(key, format);
  return format;
}

const partOf = (name: Intl.NumberFormatPartTypes, currencyCode = 'EUR'): string =>
  formatOf(currencyCode)
    .formatToParts(1.5)
    .find(({ type }) => type === name)?.value ?? '';

/** An amount as the store shows it everywhere: as it is written in the app's language, with two decimals. */
export const showAmount = (amount: NumberInput, currencyCode: string): string =>
  isolateDirection(formatOf(currencyCode).format(Number(amount) || 0));

/** A currency's short sign; a code without one stays as it is. */
export const currencySign = (code: string): string => partOf('currency', code);

/** A number for a field: without groups, and with the decimal mark that the amounts beside it have. */
export const formatNumberForInput = (number: number | undefined): string =>
  number === undefined ? '' : String(number).replace('.', partOf('decimal'));

/** Digits, perhaps in groups: of three, or in India of two before the last. */
const whole = /^-?(\d*|[1-9]\d{0,2}([.,])(\d{2,3}\2)*\d{3})$/;

/**
 * A typed number in plain digits, whichever marks it has: "1.234,50" and "1,234.50" are "1234.50". Where one mark could be
 * either, as in "1.234", it is what it is in the app's language. Empty when it is no number.
 */
export function parseTypedNumber(typed: string): string {
  const text = latinDigits(typed)
    .replace(/[\s\u200e\u200f\u061c'’٬]/g, '')
    .replace('٫', '.')
    .replace('−', '-');
  const [, before = text, mark, after = ''] = /^(.*)([.,])(\d*)$/.exec(text) ?? [];
  const isGrouped = whole.test(text) && (/[.,]/.test(before) || mark !== partOf('decimal'));
  const [digits, decimals] = isGrouped ? [text, ''] : [before, after];
  return whole.test(digits) && /\d/.test(digits + decimals)
    ? digits.replace(/[.,]/g, '') + (decimals && `.${decimals}`)
    : '';
}
