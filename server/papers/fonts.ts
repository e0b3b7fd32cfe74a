// The letters of every script, as HarfBuzz puts them together: the PDF library by itself misplaces many Indian ones.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { type Font, type GlyphRun, create } from 'fontkit';
import type * as HarfBuzz from 'harfbuzzjs';

const { resolve } = createRequire(import.meta.url);

let harfbuzz: typeof HarfBuzz;

/** To be awaited before anything is written. Cloud functions don't start with a module that has to be waited for. */
export async function loadFonts(): Promise<void> {
  harfbuzz ??= await import('harfbuzzjs');
}

type Files = [plain: string, bold: string];

const dejavu: Files = [
  resolve('dejavu-fonts-ttf/ttf/DejaVuSans.ttf'),
  resolve('dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf'),
];

const noto = (script: string): Files => {
  const folder = `@expo-google-fonts/noto-sans-${script.toLowerCase()}`;
  const file = (weight: string) => resolve(`${folder}/${weight}/NotoSans${script}_${weight}.ttf`);
  return [file('400Regular'), file('700Bold')];
};

const eastAsian = (code: string, name: string): Files => {
  const folder = join(resolve(`@embedpdf/fonts-${code}`), '../../fonts');
  const file = (weight: string) => join(folder, `NotoSans${name}-${weight}.otf`);
  return [file('Regular'), file('Bold')];
};

const ownFont = [
  'Arabic',
  'Devanagari',
  'Bengali',
  'Gurmukhi',
  'Gujarati',
  'Oriya',
  'Tamil',
  'Telugu',
  'Kannada',
  'Malayalam',
  'Thai',
];
const fonts: [letters: RegExp, files: Files][] = [
  ...ownFont.map((script): [RegExp, Files] => [
    new RegExp(`\\p{Script=${script}}`, 'u'),
    noto(script),
  ]),
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, eastAsian('jp', 'JP')],
  [/\p{Script=Hangul}/u, eastAsian('kr', 'KR')],
  // Behind the other two: Chinese signs are drawn as the text's own country draws them.
  [/\p{Script=Han}/u, eastAsian('sc', 'Hans')],
];

const read = new Map<string, Font>();
/** Only what a paper needs is read, once. */
function open(file: string): Font {
  const known = read.get(file);
  if (known) return known;
  const bytes = readFileSync(file);
  withoutNames(bytes);
  const font = create(bytes) as Font;
  const shaper = new harfbuzz.Font(
    new harfbuzz.Face(new harfbuzz.Blob(new Uint8Array(bytes).buffer)),
  );
  // Here the PDF library asks for the glyphs of a text.
  font.layout = (text, features) => shaped(text, font, shaper, features as Direction | undefined);
  read.set(file, font);
  return font;
}

const unseen = /\p{Default_Ignorable_Code_Point}/u;

const has = (file: string, text: string): boolean =>
  Array.from(text).every(
    (letter) => unseen.test(letter) || open(file).hasGlyphForCodePoint(letter.codePointAt(0)!),
  );

/** Marks a font as having no names for its glyphs: to read thousands of them takes longer than all the rest. */
function withoutNames(bytes: Buffer): void {
  for (let table = 12; table < 12 + 16 * bytes.readUInt16BE(4); table += 16) {
    if (bytes.toString('latin1', table, table + 4) === 'post') {
      bytes.writeUInt32BE(0x00030000, bytes.readUInt32BE(table + 8));
    }
  }
}

/** Which way a text runs, said as the PDF library hands it on: as a wish for that way's forms of letters. */
export type Direction = ['ltra' | 'rtla'];

function shaped(text: string, font: Font, shaper: HarfBuzz.Font, direction?: Direction): GlyphRun {
  const buffer = new harfbuzz.Buffer();
  buffer.addText(text);
  // Signs and digits alone don't tell.
  if (direction) buffer.setDirection(harfbuzz.Direction[direction[0] === 'rtla' ? 'RTL' : 'LTR']);
  buffer.guessSegmentProperties();
  harfbuzz.shape(shaper, buffer);
  const found = buffer.getGlyphInfos();
  const positions = buffer.getGlyphPositions();
  // Several letters can make one glyph, and one letter several; a copy of the paper's text names each letter once.
  const starts = [...new Set(found.map(({ cluster }) => cluster))].sort((a, b) => a - b);
  const glyphs = found.map(({ codepoint, cluster }, at) => {
    const isFirst = found.findIndex((other) => other.cluster === cluster) === at;
    const letters = text.slice(cluster, starts[starts.indexOf(cluster) + 1]);
    return font.getGlyph(codepoint, isFirst ? codePoints(letters) : []);
  });
  const advanceWidth = positions.reduce((sum, { xAdvance }) => sum + xAdvance, 0);
  return { glyphs, positions, advanceWidth } as GlyphRun;
}

const codePoints = (text: string) => Array.from(text, (letter) => letter.codePointAt(0)!);

export interface Run {
  text: string;
  font: Font;
  direction?: Direction;
}

/** A letter with the marks that stand on it. */
export const splitIntoCharacters = new Intl.Segmenter();

/** Cuts a text where another font has to go on. */
export function splitIntoRuns(text: string, isBold: boolean): Run[] {
  const files = (of: typeof fonts) => of.map(([, both]) => both[isBold ? 1 : 0]);
  const own = fonts.filter(([known]) => known.test(text));
  const latin = dejavu[isBold ? 1 : 0];
  if (own.length === 0 && has(latin, text)) return [{ text, font: open(latin) }];
  const runs: (Run & { file: string })[] = [];
  for (const { segment } of splitIntoCharacters.segment(text)) {
    const isLetter = own.some(([known]) => known.test(segment));
    // Many scripts share a sign that only their own fonts have, such as "。" or "।".
    const order = isLetter ? [...files(own), latin] : [latin, ...files(own), ...files(fonts)];
    const found = order.find((one) => has(one, segment));
    const file = found ?? latin;
    const sign = found ? segment : '□';
    const last = runs.at(-1);
    if (last?.file === file) last.text += sign;
    else runs.push({ text: sign, font: open(file), file });
  }
  return runs;
}

export const widthOf = ({ text, font, direction }: Run): number =>
  font.layout(text, direction).advanceWidth / font.unitsPerEm;
