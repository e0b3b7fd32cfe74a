/** As accounts have it: without a country, a number is from the shop's. */
export function wholeNumber(phone: string, shopsCode = '+91'): string {
  const digits = phone.replace('(0)', '').replace(/[^\d+]/g, '');
  return digits.startsWith('+') ? digits : shopsCode + digits;
}

/** Codes of one and of two digits; all others have three, and none begins like another. */
const SHORT = /^\+([17]|2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58])/;

/** "+49" of a whole number. */
export const countryCodeOf = (phoneNo: string): string =>
  SHORT.exec(phoneNo)?.[0] ?? phoneNo.slice(0, 4);
