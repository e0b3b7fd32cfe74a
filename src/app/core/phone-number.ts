// A phone number is kept as one text: the country code and the digits, as in "+919000000001".

/** A number with the store's country code in front, unless it carries a code already. */
export function withCountryCode(phoneNo: string, countryCode: string): string {
  const complete = !phoneNo || phoneNo.startsWith('+') || phoneNo.includes(countryCode);
  return complete ? phoneNo : countryCode + phoneNo;
}

/** The number as people type it and gateways ask for it. */
export const withoutCountryCode = (phoneNo: string, countryCode: string): string =>
  phoneNo.startsWith(countryCode) ? phoneNo.slice(countryCode.length) : phoneNo;
