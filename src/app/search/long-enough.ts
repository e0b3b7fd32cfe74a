/**
 * Whether to search already. While somebody types, two letters find too much; in other scripts one sign can be a whole name.
 * Of a text that is whole, any will do.
 */
export function isLongEnough(text: string, isWhole = false): boolean {
  const word = text.trim();
  return word.length > (isWhole ? 0 : 2) || /[^\0-\u024f]/.test(word);
}
