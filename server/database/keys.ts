// Converts each value to a text key. Keys sort as their values do, so SQLite can index them.
import { createHash } from 'node:crypto';
import { invalidArgument } from './errors.ts';
import { formatFieldPath } from './field-path.ts';
import { type EncodedFields, type EncodedValue, parseReference } from './values.ts';

/** The first letter of a key stands for the type of the value. The letters sort as the types do. */
const TYPE_PREFIX = {
  null: 'a',
  boolean: 'b',
  number: 'c',
  timestamp: 'd',
  string: 'e',
  bytes: 'f',
  reference: 'g',
  geoPoint: 'h',
  array: 'i',
  map: 'j',
} as const;

export const NULL_KEY = TYPE_PREFIX.null;

/** Returns a key that sorts after the keys of all values of the same type. */
export const keyAfterType = (key: string) => String.fromCharCode(key.charCodeAt(0) + 1);

/** Longest key, in characters. Longer keys are cut, and end with a hash of the complete key to tell them apart. */
const MAX_KEY_LENGTH = 400;
const MAX_DEPTH = 20;

// Character 1 ends texts, arrays and maps, because it sorts before everything that could follow. Inside a text, the characters 0
// (where SQLite would end the text) and 1 are each replaced by two characters.
const END = '\u0001';
const END_OF_TEXT = '\u0001\u0001';
const ENTRY_PREFIX = '\u0002';

export function comparisonKey(value: EncodedValue): string {
  const key = wholeKey(value, 0).toWellFormed();
  if (key.length <= MAX_KEY_LENGTH) return key;
  const hash = createHash('sha256').update(key).digest('base64url');
  return key.slice(0, MAX_KEY_LENGTH).toWellFormed() + hash;
}

/** Returns the name under which a field's key is stored, without characters that have a meaning in SQL or in a JSON path. */
export const escapeFieldName = (field: string) =>
  /^[\w.]+$/.test(field) ? field : encodeURIComponent(field.toWellFormed()).replaceAll("'", '%27');

/** Returns the keys of all fields, including those inside maps. */
export function comparisonKeysOf(
  fields: EncodedFields,
  parentPath: string[] = [],
): Record<string, string> {
  const keys: Record<string, string> = {};
  for (const [name, value] of Object.entries(fields)) {
    const path = [...parentPath, name];
    keys[escapeFieldName(formatFieldPath(path))] = comparisonKey(value);
    if (value.mapValue?.fields) Object.assign(keys, comparisonKeysOf(value.mapValue.fields, path));
  }
  return keys;
}

function wholeKey(value: EncodedValue, depth: number): string {
  if (depth > MAX_DEPTH) throw invalidArgument(`Values may lie ${MAX_DEPTH} levels deep at most.`);
  if (typeof value.stringValue === 'string') return TYPE_PREFIX.string + textKey(value.stringValue);
  if (value.integerValue !== undefined) return TYPE_PREFIX.number + integerKey(value.integerValue);
  if (value.doubleValue !== undefined) return TYPE_PREFIX.number + doubleKey(value.doubleValue);
  if (typeof value.booleanValue === 'boolean')
    return TYPE_PREFIX.boolean + (value.booleanValue ? 1 : 0);
  if (value.nullValue !== undefined) return TYPE_PREFIX.null;
  if (value.timestampValue !== undefined)
    return TYPE_PREFIX.timestamp + timestampKey(value.timestampValue);
  if (value.mapValue) {
    const entries = Object.entries(value.mapValue.fields ?? {})
      .map(([name, inner]) => ENTRY_PREFIX + textKey(name) + wholeKey(inner, depth + 1))
      .sort(compareKeys);
    return TYPE_PREFIX.map + entries.join('') + END;
  }
  if (value.arrayValue) {
    const elements = (value.arrayValue.values ?? []).map((inner) => wholeKey(inner, depth + 1));
    return TYPE_PREFIX.array + elements.join('') + END;
  }
  if (typeof value.referenceValue === 'string') {
    // Paths sort name by name, so the slash between the names has to sort before all other characters.
    return (
      TYPE_PREFIX.reference +
      parseReference(value.referenceValue).replaceAll('/', END) +
      END_OF_TEXT
    );
  }
  if (value.geoPointValue) {
    const { latitude = 0, longitude = 0 } = value.geoPointValue;
    return TYPE_PREFIX.geoPoint + doubleKey(latitude) + doubleKey(longitude);
  }
  if (typeof value.bytesValue === 'string') {
    return TYPE_PREFIX.bytes + Buffer.from(value.bytesValue, 'base64').toString('hex') + END;
  }
  throw invalidArgument(`There is no value like ${JSON.stringify(value)?.slice(0, 100)}.`);
}

const textKey = (text: string) =>
  // oxlint-disable-next-line no-control-regex
  text.replace(/[\u0000\u0001]/g, (character) => END + (character === END ? '\u0003' : '\u0002')) +
  END_OF_TEXT;

function timestampKey(text: string): string {
  const match = /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.(\d{1,9}))?Z$/.exec(text);
  if (!match) throw invalidArgument(`"${text}" isn't a time.`);
  return match[1] + (match[2] ?? '').padEnd(9, '0');
}

const bits = new DataView(new ArrayBuffer(8));

/** The bits of a positive double sort correctly if the sign bit is flipped, those of a negative one if all bits are. */
function doubleKey(value: number | string): string {
  const number = Number(value);
  if (Number.isNaN(number)) {
    if (value !== 'NaN') throw invalidArgument(`"${value}" isn't a number.`);
    return '0'.repeat(16);
  }
  bits.setFloat64(0, number === 0 ? 0 : number);
  const sortableBits =
    bits.getBigUint64(0) ^ (number < 0 ? 0xffffffffffffffffn : 0x8000000000000000n);
  return sortableBits.toString(16).padStart(16, '0');
}

function integerKey(value: string | number): string {
  if (!/^-?\d{1,19}$/.test(String(value))) throw invalidArgument(`"${value}" isn't an integer.`);
  return doubleKey(value);
}

/** Compares keys by their UTF-8 bytes, as SQLite does. JavaScript's own comparison sorts emoji differently. */
export function compareKeys(a: string, b: string): number {
  const minLength = Math.min(a.length, b.length);
  for (let i = 0; i < minLength; i++) {
    const difference = rank(a.charCodeAt(i)) - rank(b.charCodeAt(i));
    if (difference) return difference;
  }
  return a.length - b.length;
}

/** Surrogates have to sort last: pairs of them encode the characters after U+FFFF, such as emoji. */
const rank = (codeUnit: number) =>
  codeUnit >= 0xd800 && codeUnit <= 0xdfff ? codeUnit + 0x10000 : codeUnit;
