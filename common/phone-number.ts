import { latinDigits } from './digits.ts';

// A phone number is kept as one text: the country code and the digits, as in "+919000000001".

/**
 * The whole number as accounts have it, however people write it at home: most countries put a 0 before it that is no part of
 * it, Russia an 8, and Italy's own 0 stays. Without a country it is from the one with `countryCode`; where that is empty, none
 * is guessed. Empty when no number there is as long.
 */
export async function accountNumber(typed: string, countryCode: string): Promise<string> {
  const digits = latinDigits(typed).replace(/[^\d+]/g, '');
  // The code may stand there without its "+".
  const isCodeThere = countryCode !== '' && `+${digits}`.startsWith(countryCode);
  const readings = /^(\+|00)/.test(digits)
    ? [digits.replace(/^00/, '+')]
    : [countryCode + digits, ...(isCodeThere ? [`+${digits}`] : [])];
  // Knowing all countries takes a phone a while to load.
  const { default: phones } = await import('intl-tel-input/utils');
  const number = readings.find((reading) =>
    phones.isValidNumber(reading, undefined, ['MOBILE', 'FIXED_LINE']),
  );
  return number ? phones.formatNumber(number, undefined, 'E164') : '';
}

/** Codes of one and of two digits; all others have three, and none begins like another. */
const SHORT = /^\+([17]|2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58])/;

/** "+49" of a whole number. */
export const countryCodeOf = (phoneNo: string): string =>
  SHORT.exec(phoneNo)?.[0] ?? phoneNo.slice(0, 4);

export const withoutCountryCode = (phoneNo: string): string =>
  phoneNo.slice(countryCodeOf(phoneNo).length);
