import { toLatinDigits } from '../../../../../common/digits.ts';

/** Returns only the digits of a typed phone number, without its country code. */
export function toNationalNumber(typedNumber: string, countryCode: string): string {
  const number = toLatinDigits(typedNumber).replace(/[^\d+]/g, '');
  return number.replace(countryCode, '').replace(/\D/g, '');
}

/** Returns the countries to offer in the phone field. The `first` one is preselected and must have the store's `countryCode`. */
export function phoneFieldCountries<C extends { iso2: string; dialCode: string; priority: number }>(
  allCountries: readonly C[],
  servedCodes: string[],
  preferredCode: string,
  countryCode: string,
): { first: C['iso2']; offered: C['iso2'][] } {
  const servedCountries = allCountries.filter(({ iso2 }) => servedCodes.includes(iso2));
  const hasCountryCode = ({ dialCode }: C) => `+${dialCode}` === countryCode;
  const first =
    allCountries.find((country) => country.iso2 === preferredCode && hasCountryCode(country)) ??
    servedCountries.find(hasCountryCode) ??
    // Several countries can share a code, such as "+1". Take the main one.
    allCountries.find((country) => hasCountryCode(country) && country.priority === 0);
  const offeredCodes = new Set(servedCountries.map(({ iso2 }) => iso2));
  if (first) offeredCodes.add(first.iso2);
  return { first: first?.iso2 ?? '', offered: [...offeredCodes] };
}
