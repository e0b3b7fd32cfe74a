/** The store's owner asked a script for something that can't be done. The message says why. */
export class OwnerError extends Error {}

/** Throws an error that lists the `allowedWords` if one of the `words` isn't among them. */
export function expectAllowedValues(words: string[], allowedWords: string[]): void {
  const unknownWord = words.find((word) => !allowedWords.includes(word));
  if (unknownWord === undefined) return;
  throw new OwnerError(
    allowedWords.length > 0
      ? `"${unknownWord}" is unknown. Choose one of: ${allowedWords.join(', ')}.`
      : `"${unknownWord}" isn't needed here: leave it out.`,
  );
}
