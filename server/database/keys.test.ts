/*
 * Checks that text keys can stand in for the values they are made from: they sort alike, equal
 * values share a key, and malformed values are refused. The order test walks through one sorted
 * list and compares neighbours, so a new value has to be inserted at its exact place.
 */
import { expect, it } from 'vitest';
import { compareKeys, comparisonKey } from './keys.ts';
import type { EncodedValue } from './values.ts';

const text = (stringValue: string): EncodedValue => ({ stringValue });
const list = (...values: EncodedValue[]): EncodedValue => ({ arrayValue: { values } });
const map = (fields: Record<string, EncodedValue>): EncodedValue => ({ mapValue: { fields } });

/**
 * Must be strictly ascending. `c/a/d/a` comes before `c/a-b` because the key replaces the slash
 * with character 1, which sorts before the hyphen.
 */
const SORTED: EncodedValue[] = [
  { nullValue: 'NULL_VALUE' },
  { booleanValue: false },
  { booleanValue: true },
  { doubleValue: 'NaN' },
  { doubleValue: '-Infinity' },
  { doubleValue: -1.5 },
  { integerValue: '-1' },
  { integerValue: '0' },
  { doubleValue: 5e-324 },
  { integerValue: '2' },
  { doubleValue: 10.5 },
  { doubleValue: 'Infinity' },
  { timestampValue: '2026-01-01T00:00:00Z' },
  { timestampValue: '2026-01-01T00:00:00.000001Z' },
  { timestampValue: '2026-01-01T00:00:00.1Z' },
  text(''),
  text('\u0000'),
  text('\u0001'),
  text('a'),
  text('a\u0000'),
  text('a b'),
  text('ab'),
  text('ä'),
  text('\uffee'),
  text('😀'),
  { bytesValue: 'AQ==' },
  { bytesValue: 'AQI=' },
  { referenceValue: 'projects/p/databases/(default)/documents/c/a' },
  { referenceValue: 'projects/p/databases/(default)/documents/c/a/d/a' },
  { referenceValue: 'projects/p/databases/(default)/documents/c/a-b' },
  { geoPointValue: { latitude: -10 } },
  { geoPointValue: { latitude: 0, longitude: 1 } },
  list(),
  list(text('a')),
  list(text('a'), text('b')),
  list(text('a'), list(text('z'))),
  list(text('ab')),
  map({}),
  map({ a: text('a') }),
  map({ a: text('a'), b: text('a') }),
  map({ a: text('b') }),
  map({ ab: text('a') }),
];

// If no pair is wrong, `findIndex` returns -1 and `SORTED[-1]` is undefined. Otherwise the failure
// shows the misplaced value. Equal neighbours count as wrong too.
it('sorts keys in the same order as their values', () => {
  const keys = SORTED.map(comparisonKey);
  const wrong = keys.findIndex((key, i) => i > 0 && compareKeys(keys[i - 1]!, key) >= 0);
  expect(SORTED[wrong]).toBeUndefined();
});

// Integers are converted to doubles, -0 becomes 0, fractions of a second are padded to nine
// digits, and map entries are sorted.
it.each([
  [{ integerValue: '1' }, { doubleValue: 1 }],
  [{ doubleValue: '-0' }, { integerValue: 0 }],
  [
    { timestampValue: '2026-01-01T00:00:00.5Z' },
    { timestampValue: '2026-01-01T00:00:00.500000000Z' },
  ],
  [map({ a: text('1'), b: text('2') }), map({ b: text('2'), a: text('1') })],
] as [EncodedValue, EncodedValue][])('returns the same key for %j and %j', (a, b) =>
  expect(comparisonKey(a)).toBe(comparisonKey(b)),
);

// The complete key has 6004 characters. It is cut to 400, and the 43 characters of the hash make
// 443.
it('returns different keys for long texts that only differ at the end', () => {
  const [a, b] = ['a', 'b'].map((end) => comparisonKey(text('😀'.repeat(3000) + end)));
  expect(a).not.toBe(b);
  expect(a!.length).toBeLessThan(500);
});

it.each([
  {},
  { integerValue: '1.5' },
  { doubleValue: 'x' },
  { timestampValue: 'now' },
  { other: 1 },
])('refuses %j', (value) => expect(() => comparisonKey(value)).toThrow(/isn't an? |no value/));
