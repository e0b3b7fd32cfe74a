// The app's texts. Each language has a file with the texts by their labels.
import { globSync, readFileSync } from 'node:fs';

type LabelFile = Record<string, Record<string, string>>;

export const readLabelFile = (file: string): LabelFile => JSON.parse(readFileSync(file, 'utf8'));

export const englishLabels = readLabelFile('src/assets/i18n/en.json');
export const translationFiles = globSync('src/assets/i18n/*.json').filter(
  (file) => !file.endsWith('/en.json'),
);

export const listLabels = (file: LabelFile): [label: string, text: string][] =>
  Object.entries(file).flatMap(([section, texts]) =>
    Object.entries(texts).map(([key, text]): [string, string] => [`${section}.${key}`, text]),
  );

/** Returns the labels of new texts, which exist only in English until somebody translates them. */
export function findUntranslated(): string[] {
  const translated = new Map(translationFiles.flatMap((file) => listLabels(readLabelFile(file))));
  return listLabels(englishLabels)
    .map(([label]) => label)
    .filter((label) => !translated.has(label));
}
