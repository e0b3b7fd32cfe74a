// The app's texts. Each language has a file with the texts by their labels.
import { globSync, readFileSync } from 'node:fs';

type LabelFile = Record<string, Record<string, string>>;

export const read = (file: string): LabelFile => JSON.parse(readFileSync(file, 'utf8'));

export const english = read('src/assets/i18n/en.json');
export const others = globSync('src/assets/i18n/*.json').filter(
  (file) => !file.endsWith('/en.json'),
);

export const labels = (file: LabelFile): [label: string, text: string][] =>
  Object.entries(file).flatMap(([section, texts]) =>
    Object.entries(texts).map(([key, text]): [string, string] => [`${section}.${key}`, text]),
  );

/** Returns the labels of new texts, which exist only in English until somebody translates them. */
export function untranslated(): string[] {
  const translated = new Map(others.flatMap((file) => labels(read(file))));
  return labels(english)
    .map(([label]) => label)
    .filter((label) => !translated.has(label));
}
