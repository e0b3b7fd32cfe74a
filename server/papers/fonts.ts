// Loads fonts for all scripts. HarfBuzz places their glyphs, because the PDF library itself misplaces many Indian ones.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { type Font, type GlyphRun, create } from 'fontkit';
import type * as HarfBuzz from 'harfbuzzjs';

const { resolve } = createRequire(import.meta.url);

let harfbuzz: typeof HarfBuzz;

/**
 * Loads HarfBuzz. Await this before you draw text. It can't be imported at the top, because it uses top-level `await`, with which
 * cloud functions don't start.
 */
export async function loadFonts(): Promise<void> {
  harfbuzz ??= await import('harfbuzzjs');
}

type FontFiles = [plain: string, bold: string];

const dejavuFiles: FontFiles = [
  resolve('dejavu-fonts-ttf/ttf/DejaVuSans.ttf'),
  resolve('dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf'),
];

const notoFiles = (script: string): FontFiles => {
  const folder = `@expo-google-fonts/noto-sans-${script.toLowerCase()}`;
  const file = (weight: string) => resolve(`${folder}/${weight}/NotoSans${script}_${weight}.ttf`);
  return [file('400Regular'), file('700Bold')];
};

const eastAsianFiles = (code: string, name: string): FontFiles => {
  const folder = join(resolve(`@embedpdf/fonts-${code}`), '../../fonts');
  const file = (weight: string) => join(folder, `NotoSans${name}-${weight}.otf`);
  return [file('Regular'), file('Bold')];
};

const scriptsWithOwnFont = [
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
const fonts: [letters: RegExp, files: FontFiles][] = [
  ...scriptsWithOwnFont.map((script): [RegExp, FontFiles] => [
    new RegExp(`\\p{Script=${script}}`, 'u'),
    notoFiles(script),
  ]),
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, eastAsianFiles('jp', 'JP')],
  [/\p{Script=Hangul}/u, eastAsianFiles('kr', 'KR')],
  // Must come after Japanese and Korean, so that Chinese characters in a Japanese or Korean text are drawn with the font of that
  // language.
  [/\p{Script=Han}/u, eastAsianFiles('sc', 'Hans')],
];

const loadedFonts = new Map<string, Font>();
/** Opens a font when it is first needed, and keeps it. */
function openFont(file: string): Font {
  const loadedFont = loadedFonts.get(file);
  if (loadedFont) return loadedFont;
  const bytes = readFileSync(file);
  removeGlyphNames(bytes);
  const font = create(bytes) as Font;
  const shaper = new harfbuzz.Font(
    new harfbuzz.Face(new harfbuzz.Blob(new Uint8Array(bytes).buffer)),
  );
  // The PDF library calls this method to get a text's glyphs.
  font.layout = (text, features) =>
    shapeText(text, font, shaper, features as Direction | undefined);
  loadedFonts.set(file, font);
  return font;
}

const invisibleCharacter = /\p{Default_Ignorable_Code_Point}/u;

const hasGlyphs = (file: string, text: string): boolean =>
  Array.from(text).every(
    (letter) =>
      invisibleCharacter.test(letter) ||
      openFont(file).hasGlyphForCodePoint(letter.codePointAt(0)!),
  );

/** Marks a font as having no glyph names, because reading thousands of them takes longer than everything else. */
function removeGlyphNames(bytes: Buffer): void {
  for (let table = 12; table < 12 + 16 * bytes.readUInt16BE(4); table += 16) {
    if (bytes.toString('latin1', table, table + 4) === 'post') {
      bytes.writeUInt32BE(0x00030000, bytes.readUInt32BE(table + 8));
    }
  }
}

/** The direction of a text. The PDF library passes it on as a font feature: `ltra` is left to right, `rtla` right to left. */
export type Direction = ['ltra' | 'rtla'];

function shapeText(
  text: string,
  font: Font,
  shaper: HarfBuzz.Font,
  direction?: Direction,
): GlyphRun {
  const buffer = new harfbuzz.Buffer();
  buffer.addText(text);
  // HarfBuzz can't guess the direction of punctuation and digits.
  if (direction) buffer.setDirection(harfbuzz.Direction[direction[0] === 'rtla' ? 'RTL' : 'LTR']);
  buffer.guessSegmentProperties();
  harfbuzz.shape(shaper, buffer);
  const glyphInfos = buffer.getGlyphInfos();
  const positions = buffer.getGlyphPositions();
  // Several characters can form one glyph, and one character several glyphs. Assign each character to one glyph only, so that
  // text copied from the PDF is right.
  const clusterStarts = [...new Set(glyphInfos.map(({ cluster }) => cluster))].sort(
    (a, b) => a - b,
  );
  const glyphs = glyphInfos.map(({ codepoint, cluster }, index) => {
    const isFirst = glyphInfos.findIndex((other) => other.cluster === cluster) === index;
    const letters = text.slice(cluster, clusterStarts[clusterStarts.indexOf(cluster) + 1]);
    return font.getGlyph(codepoint, isFirst ? codePoints(letters) : []);
  });
  const advanceWidth = positions.reduce((sum, { xAdvance }) => sum + xAdvance, 0);
  return { glyphs, positions, advanceWidth } as GlyphRun;
}

const codePoints = (text: string) => Array.from(text, (letter) => letter.codePointAt(0)!);

export interface TextRun {
  text: string;
  font: Font;
  direction?: Direction;
}

/** Splits a text into visible characters: letters with their accents and vowel signs. */
export const characterSegmenter = new Intl.Segmenter();

/** Splits a text into parts that one font can draw. */
export function splitIntoRuns(text: string, isBold: boolean): TextRun[] {
  const files = (fontList: typeof fonts) =>
    fontList.map(([, fontFiles]) => fontFiles[isBold ? 1 : 0]);
  const scriptFonts = fonts.filter(([letters]) => letters.test(text));
  const latin = dejavuFiles[isBold ? 1 : 0];
  if (scriptFonts.length === 0 && hasGlyphs(latin, text)) return [{ text, font: openFont(latin) }];
  const runs: (TextRun & { file: string })[] = [];
  for (const { segment } of characterSegmenter.segment(text)) {
    const isLetter = scriptFonts.some(([letters]) => letters.test(segment));
    // For punctuation, try all fonts: many scripts use "。" or "।", for example, but not all of their fonts contain them.
    const candidateFiles = isLetter
      ? [...files(scriptFonts), latin]
      : [latin, ...files(scriptFonts), ...files(fonts)];
    const matchingFile = candidateFiles.find((one) => hasGlyphs(one, segment));
    const file = matchingFile ?? latin;
    const character = matchingFile ? segment : '□';
    const lastRun = runs.at(-1);
    if (lastRun?.file === file) lastRun.text += character;
    else runs.push({ text: character, font: openFont(file), file });
  }
  return runs;
}

export const widthOf = ({ text, font, direction }: TextRun): number =>
  font.layout(text, direction).advanceWidth / font.unitsPerEm;
