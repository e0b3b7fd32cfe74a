/** Digits of other scripts as 0 to 9; everything else stays. */
export const latinDigits = (text: string) =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // Digits stand in rows of ten, which begin at …0, and at …6 in the Indian scripts.
    const indian = code >= 0x966 && code <= 0xd6f;
    return String((code & 0xf) - (indian ? 6 : 0));
  });

/** A typed number without its country code: digits only, whatever was put between them. */
export function nationalNumber(typed: string, countryCode: string): string {
  const number = latinDigits(typed).replace(/[^\d+]/g, '');
  return number.replace(countryCode, '').replace(/\D/g, '');
}

/**
 * The whole number as accounts have it, without the 0 that many countries put before it at home. Empty when no number of
 * that country is as long.
 */
export async function accountNumber(typed: string): Promise<string> {
  const { default: phones } = await import('intl-tel-input/utils');
  const isPossible = phones.isValidNumber(typed, undefined, ['MOBILE', 'FIXED_LINE']);
  return isPossible ? phones.formatNumber(typed, undefined, 'E164') : '';
}

/** The countries to offer in the phone field, and the one to begin with: it must have the store's country code. */
export function offeredCountries<C extends { iso2: string; dialCode: string; priority: number }>(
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
