/** Replaces the digits of other scripts with 0 to 9. */
export const toLatinDigits = (text: string): string =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // In Unicode, a script's ten digits follow each other. The code of its zero ends in hex 0, or in 6 for Indian scripts.
    const isIndian = code >= 0x966 && code <= 0xd6f;
    return String((code & 0xf) - (isIndian ? 6 : 0));
  });
