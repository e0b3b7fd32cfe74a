import { latinDigits } from '../../../../../common/digits.ts';

/** A typed number without its country code: digits only, whatever was put between them. */
export function nationalNumber(typed: string, countryCode: string): string {
  const number = latinDigits(typed).replace(/[^\d+]/g, '');
  return number.replace(countryCode, '').replace(/\D/g, '');
}

/** The countries to offer in the phone field, and the one to begin with: it must have the store's country code. */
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
    // Several countries share "+1".
    all.find((country) => fits(country) && country.priority === 0);
  const offered = new Set(known.map(({ iso2 }) => iso2));
  if (first) offered.add(first.iso2);
  return { first: first?.iso2 ?? '', offered: [...offered] };
}
