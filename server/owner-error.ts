/** The store's owner asked a script for something that can't be done. The message says why. */
export class OwnerError extends Error {}

/** Throws an error that lists the `known` words if one of the `words` isn't among them. */
export function expectAllowedValues(words: string[], known: string[]): void {
  const strange = words.find((word) => !known.includes(word));
  if (strange === undefined) return;
  throw new OwnerError(
    known.length > 0
      ? `"${strange}" is unknown. Choose one of: ${known.join(', ')}.`
      : `"${strange}" isn't needed here: leave it out.`,
  );
}
