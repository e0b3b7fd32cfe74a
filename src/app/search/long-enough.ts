/** While somebody types, two letters find too much. In other scripts one sign can be a whole name. */
export const isLongEnough = (text: string): boolean =>
  text.trim().length > 2 || /[^\0-\u024f]/.test(text);
