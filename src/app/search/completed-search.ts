import { WORD_PATTERN } from '../../../common/search-texts.ts';

/**
 * Completes the last word of a typed text with a word from the names of the products that it has found. Products already appear
 * while somebody types, so many searches end at "toma".
 */
export function completeLastWord(text: string, names: string[]): string {
  const lastWord = text.toLowerCase().match(WORD_PATTERN)?.at(-1);
  if (!lastWord || !text.toLowerCase().endsWith(lastWord)) return text;
  const words = names.flatMap((name) => name.toLowerCase().match(WORD_PATTERN) ?? []);
  if (words.includes(lastWord)) return text;
  const word = words.find((word) => word.startsWith(lastWord)) ?? lastWord;
  return text + word.slice(lastWord.length);
}
