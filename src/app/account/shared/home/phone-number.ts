import { toLatinDigits } from '../../../../../common/digits.ts';

/** Returns only the digits of a typed phone number, without its country code. */
export function toNationalNumber(typed: string, countryCode: string): string {
  const number = toLatinDigits(typed).replace(/[^\d+]/g, '');
  return number.replace(countryCode, '').replace(/\D/g, '');
}

/** Returns the countries to offer in the phone field. The `first` one is preselected and must have the store's `countryCode`. */
export function phoneFieldCountries<C extends { iso2: string; dialCode: string; priority: number }>(
  all: readonly C[],
  served: string[],
  preferred: string,
  countryCode: string,
): { first: C['iso2']; offered: C['iso2'][] } {
  const known = all.filter(({ iso2 }) => served.includes(iso2));
  const fits = ({ dialCode }: C) => `+${dialCode}` === countryCode;
  const first =
    all.find((country) => country.iso2 === preferred && fits(country)) ??
    known.find(fits) ??
    // Several countries can share a code, such as "+1". Take the main one.
    all.find((country) => fits(country) && country.priority === 0);
  const offered = new Set(known.map(({ iso2 }) => iso2));
  if (first) offered.add(first.iso2);
  return { first: first?.iso2 ?? '', offered: [...offered] };
}
