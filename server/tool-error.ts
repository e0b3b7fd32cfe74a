/** What the store's owner asked for can't be done; the message says why. */
export class OwnerError extends Error {}

/** A slip of the finger is told, with what there is. */
export function expectKnown(words: string[], known: string[]): void {
  const strange = words.find((word) => !known.includes(word));
  if (strange === undefined) return;
  throw new OwnerError(
    known.length > 0
      ? `"${strange}" is unknown. Choose one of: ${known.join(', ')}.`
      : `"${strange}" isn't needed here: leave it out.`,
  );
}
