/** Digits of other scripts as 0 to 9; everything else stays. */
export const latinDigits = (text: string): string =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // Digits stand in rows of ten, which begin at …0, and at …6 in the Indian scripts.
    const indian = code >= 0x966 && code <= 0xd6f;
    return String((code & 0xf) - (indian ? 6 : 0));
  });
