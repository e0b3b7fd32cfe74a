// Compares the results of random queries in SQLite with a plain check of each document by `matches`.
import { DatabaseSync } from 'node:sqlite';
import { expect, it } from 'vitest';
import type { Fields } from '../db.ts';
import { Documents, type StoredDocument } from './documents.ts';
import { LiveQueries, type QueryResultChange } from './live.ts';
import {
  type Condition,
  type Cursor,
  type Filter,
  type Query,
  type SortField,
  compareSortKeys,
  completeSortOrder,
  documentSortKeys,
  expandFilter,
  matches,
} from './query.ts';
import { encodeFields, encodeValue } from './values.ts';
import type { Write } from './writes.ts';

/** Returns a function for pseudo-random numbers, which are the same in each run. */
function dice(seed: number) {
  return (sides: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % sides;
  };
}

const roll = dice(7);
const pick = <T>(from: readonly T[]) => from[roll(from.length)]!;

const VALUES = [
  null,
  false,
  1,
  1.5,
  2,
  3,
  NaN,
  'a',
  'ä',
  'b',
  '😀',
  '',
  ['x'],
  { z: 1 },
  new Date(5),
];
const TAGS = ['x', 'y', 'z', 1];

function anyFields(): Fields {
  return {
    ...(roll(5) && { a: pick(VALUES) }),
    ...(roll(5) && { b: roll(3) }),
    ...(roll(5) && { 'odd "name\'': { c: roll(4) } }),
    ...(roll(4) && { tags: TAGS.filter(() => roll(2)) }),
  };
}

const FIELDS = ['a', 'b', '`odd "name\'`.c'];
const condition = (field: string, op: Condition['op'] | 'in', value: unknown) =>
  ({ field, op, value: encodeValue(value) }) as Filter;

function anyFilter(): Filter {
  const kind = roll(7);
  if (kind === 0) return { or: [anyFilter(), anyFilter()] };
  if (kind === 1) return { field: 'tags', op: 'array-contains', value: encodeValue(pick(TAGS)) };
  if (kind === 2) return condition(pick(FIELDS), 'in', [pick(VALUES), pick(VALUES), roll(3)]);
  const op = pick(['==', '==', '!=', '<', '<=', '>', '>='] as const);
  return condition(pick(FIELDS), op, roll(2) ? pick(VALUES) : roll(3));
}

function anyQuery(some: StoredDocument[]): Query {
  const either = expandFilter({ and: Array.from({ length: roll(3) }, anyFilter) });
  const given: SortField[] = roll(2) ? [{ field: pick(FIELDS), descending: !roll(2) }] : [];
  if (roll(3) === 0) given.push({ field: '__name__', descending: !roll(2) });
  const query: Query = {
    collection: 'c',
    alternatives: either,
    order: completeSortOrder(given, either),
  };
  const cursor = (): Cursor | undefined => {
    const document = pick(some);
    if (roll(4) || !documentSortKeys(query, document)) return undefined;
    const values = query.order.map(({ field }) =>
      field === '__name__'
        ? { referenceValue: document.path }
        : field
            .split('.')
            .reduce((value, name) => value.mapValue!.fields![name.replaceAll('`', '')]!, {
              mapValue: { fields: document.fields },
            } as ReturnType<typeof encodeValue>),
    );
    return { values: values.slice(0, 1 + roll(values.length)), before: !roll(2) };
  };
  return { ...query, start: cursor(), end: cursor(), limit: roll(2) ? 1 + roll(5) : undefined };
}

/** Allows queries that have no index in `firestore.indexes.json`. */
const open = { checkQuery: () => {} };
function filled() {
  const documents = new Documents(new DatabaseSync(':memory:'), open);
  const set = (path: string): Write => ({ kind: 'set', path, fields: encodeFields(anyFields()) });
  documents.commit([set('d/1'), set('c/1/c/1')], null);
  for (let i = 0; i < 120; i++) documents.commit([set(`c/${i}`)], null);
  return { documents, set };
}

function expected(query: Query, all: StoredDocument[]): string[] {
  return all
    .filter((document) => matches(query, document))
    .sort((a, b) =>
      compareSortKeys(query, documentSortKeys(query, a)!, documentSortKeys(query, b)!),
    )
    .slice(0, query.limit)
    .map(({ path }) => path);
}

/** What a client with a live query sees: the path of each document, and when it was last changed. */
class Versions extends Map<string, number> {
  show(documents: StoredDocument[]): void {
    for (const { path, updated } of documents) this.set(path, updated);
  }

  change({ shown, left, deleted, pushedOut }: QueryResultChange): void {
    for (const path of [...left.map((document) => document.path), ...deleted, ...pushedOut]) {
      this.delete(path);
    }
    this.show(shown);
  }
}

const whole: Query = { collection: 'c', alternatives: [[]], order: completeSortOrder([], [[]]) };

it('finds exactly the matching documents, in order', () => {
  const { documents } = filled();
  const all = documents.query(whole);
  expect(all).toHaveLength(120);
  let found = 0;
  for (let i = 0; i < 600; i++) {
    const query = anyQuery(all);
    const paths = documents.query(query).map(({ path }) => path);
    expect(paths, JSON.stringify(query)).toEqual(expected(query, all));
    expect(documents.count(query)).toBe(paths.length);
    found += paths.length;
  }
  expect(found).toBeGreaterThan(2000);
});

it('keeps live queries up to date with what a new query would find', () => {
  const { documents, set } = filled();
  const live = new LiveQueries(documents);
  const queries = Array.from({ length: 60 }, () => anyQuery(documents.query(whole)));
  const shown = queries.map((query) => {
    const versions = new Versions();
    const { answer } = live.watchQuery(query, (difference) => versions.change(difference));
    for (const piece of answer) versions.show(piece);
    return versions;
  });
  for (let i = 0; i < 80; i++) {
    const writes = Array.from({ length: 1 + roll(3) }, (): Write => {
      const path = `c/${roll(140)}`;
      return roll(4) ? set(path) : { kind: 'delete', path };
    });
    documents.commit(writes, null);
    for (const [n, query] of queries.entries()) {
      const now = documents.query(query).map(({ path, updated }) => [path, updated] as const);
      expect(shown[n], JSON.stringify(query)).toEqual(new Versions(now));
    }
  }
});

it.each([undefined, 450, 700])(
  'returns a correct long result (limit %s), even if documents change while its batches are read',
  (limit) => {
    const documents = new Documents(new DatabaseSync(':memory:'), open);
    const change = (): Write => {
      const path = `c/${roll(900)}`;
      const fields = encodeFields({ a: roll(1000) });
      return roll(3) ? { kind: 'set', path, fields } : { kind: 'delete', path };
    };
    const several = (most: number) => Array.from({ length: most }, change);
    documents.commit(several(1500), null);
    const order = completeSortOrder([{ field: 'a', descending: false }], [[]]);
    const query: Query = { collection: 'c', alternatives: [[]], order, limit };
    const versions = new Versions();
    const { answer } = new LiveQueries(documents).watchQuery(query, (change) =>
      versions.change(change),
    );
    let pieces = 0;
    for (const piece of answer) {
      versions.show(piece);
      pieces++;
      documents.commit(several(20), null);
    }
    expect(pieces).toBeGreaterThan(2);
    for (let i = 0; i < 30; i++) {
      const now = documents.query(query).map(({ path, updated }) => [path, updated] as const);
      expect(versions).toEqual(new Versions(now));
      documents.commit(several(20), null);
    }
  },
);
