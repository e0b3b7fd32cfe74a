/*
 * Runs `Documents` on real SQLite databases and checks what commits store, refuse and announce. A
 * test builds a list of `Write` objects, hands it to `commit`, and then reads the result back
 * through `read` or `query`, or looks at what the listeners heard. Stored fields are in an encoded
 * form, so helpers encode plain values on the way in and decode them on the way out. The tests
 * share no store: they work on a fresh database in memory, except the last, which needs a file
 * that outlives a killed process.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, it } from 'vitest';
import { Documents } from './documents.ts';
import { completeSortOrder } from './query.ts';
import { decodeFields, encodeFields } from './values.ts';
import type { Transform, Write } from './writes.ts';

const empty = () => new Documents(new DatabaseSync(':memory:'));
/**
 * Carries neither a mask nor a condition. Tests that need `expect` or another kind of write spread
 * this object or write their own.
 */
const set = (path: string, data: Record<string, unknown>): Write => ({
  kind: 'set',
  path,
  fields: encodeFields(data),
});
/**
 * Gives undefined for a document that doesn't exist, so that tests can compare the result
 * directly.
 */
const data = (documents: Documents, path: string) => {
  const found = documents.read(path);
  return found && decodeFields(found.fields);
};

it('stores all writes of a commit or none', () => {
  const documents = empty();
  documents.commit([set('c/a', { n: 1 })], null);
  // The failing write comes second, so the valid one before it must leave no trace either.
  const failing: Write = { ...set('c/missing', {}), expect: { exists: true } };
  expect(() => documents.commit([set('c/a', { n: 2 }), failing], null)).toThrow('No document');
  expect(data(documents, 'c/a')).toEqual({ n: 1 });
});

// Copying the document once for each field blocked the server for minutes.
it('changes thousands of fields at once', () => {
  const documents = empty();
  documents.commit([set('c/a', { kept: 1, gone: 1, deep: { kept: 1, gone: 1 } })], null);
  const names = Array.from({ length: 20_000 }, (_, at) => `f${at}`);
  const fields = encodeFields(Object.fromEntries(names.map((name) => [name, 1])));
  // The last three paths are in the mask but not in `fields`, which means removal: `gone` and
  // `deep.gone` disappear, and a path that exists on neither side must do no harm. `kept` is not
  // in the mask and so keeps its value.
  const mask = [...names.map((name) => [name]), ['gone'], ['deep', 'gone'], ['no', 'where']];
  documents.commit([{ kind: 'set', path: 'c/a', fields, mask }], null);
  const after = data(documents, 'c/a')!;
  expect(Object.keys(after).sort().slice(0, 3)).toEqual(['deep', 'f0', 'f1']);
  expect([after['deep'], after['f19999'], after['kept'], after['gone']]).toEqual([
    { kept: 1 },
    1,
    1,
    undefined,
  ]);
});

it('stores nothing if the check throws, and shows it the old documents', () => {
  const documents = empty();
  documents.commit([set('c/a', { n: 1 })], null);
  const commit = () =>
    documents.commit([set('c/a', { n: 2 }), set('c/b', {})], null, (changes) => {
      // A failed expectation in here throws too, but with another message, so the test for
      // 'refused' below would still notice it.
      expect(changes.map(({ before, after }) => [before?.path, after?.path])).toEqual([
        ['c/a', 'c/a'],
        [undefined, 'c/b'],
      ]);
      // Even a read through the store itself must show the old data while the check runs.
      expect(data(documents, 'c/a')).toEqual({ n: 1 });
      throw new Error('refused');
    });
  // Taken before `commit` runs, since `expect` is what calls it.
  const { lastCommitTime } = documents;
  expect(commit).toThrow('refused');
  // Clients must not be told a time that isn't stored, since a restart would forget it.
  expect(documents.lastCommitTime).toBe(lastCommitTime);
  expect(data(documents, 'c/a')).toEqual({ n: 1 });
});

it.each([
  ['exists:true', { exists: true }, 'c/none'],
  ['exists:false', { exists: false }, 'c/a'],
  ['changed at another time', { updated: 5 }, 'c/a'],
])('refuses a write if the document does not meet the condition "%s"', (_, expected, path) => {
  const documents = empty();
  documents.commit([set('c/a', {})], null);
  expect(() => documents.commit([{ kind: 'verify', path, expect: expected }], null)).toThrow(path);
});

const int = (value: number) => ({ integerValue: String(value) });
// In the union, the double 1 counts as equal to the stored integer 1, and the repeated 2 is added
// once, which gives [1, 2]. The difference removes both 1s. Incrementing something that isn't a
// number starts afresh, so 'a' becomes 3.
it.each([
  ['increment', { n: 2 }, { to: 'increment', by: int(3) }, int(5)],
  [
    'increment to a double',
    { n: 2 },
    { to: 'increment', by: { doubleValue: 0.5 } },
    { doubleValue: 2.5 },
  ],
  ['increment of a text', { n: 'a' }, { to: 'increment', by: int(3) }, int(3)],
  [
    'union',
    { n: [1] },
    { to: 'union', by: [{ doubleValue: 1 }, int(2), int(2)] },
    encodeFields({ n: [1, 2] })['n'],
  ],
  [
    'difference',
    { n: [1, 2, 1] },
    { to: 'difference', by: [int(1)] },
    encodeFields({ n: [2] })['n'],
  ],
])('applies the transform "%s"', (_, stored, how, result) => {
  const documents = empty();
  documents.commit([set('c/a', stored)], null);
  // With no fields and an empty mask, the write itself changes nothing, so the result comes from
  // the transform alone.
  const transforms = [{ field: ['n'], ...how } as Transform];
  documents.commit([{ kind: 'set', path: 'c/a', fields: {}, mask: [], transforms }], null);
  // Compares the encoded value, because decoding could hide whether a number is an integer or a
  // double.
  expect(documents.read('c/a')!.fields['n']).toEqual(result);
});

it('does not tell listeners of a write that changes nothing', () => {
  const documents = empty();
  let changes = 0;
  documents.onCommit(() => changes++);
  // The first round creates the document and is announced; the other two store equal data.
  for (let i = 0; i < 3; i++) documents.commit([set('c/a', { n: 1 })], null);
  expect(changes).toBe(1);
});

it('stores nothing if a function that runs within the commit throws', () => {
  const documents = empty();
  documents.onBeforeCommit(([change]) => {
    if (change!.path === 'c/b') throw new Error('disk full');
  });
  documents.commit([set('c/a', {})], null);
  expect(() => documents.commit([set('c/b', {})], null)).toThrow('disk full');
  expect([documents.read('c/a'), documents.read('c/b')]).toMatchObject([
    { path: 'c/a' },
    undefined,
  ]);
});

it('tells all listeners of commits in the same order, even if a listener commits', () => {
  const documents = empty();
  const heard: unknown[] = [];
  documents.onCommit(([change]) => {
    // This listener commits while `c/a` is still being announced. If the inner commit were
    // announced at once, the second listener would hear of `c/b` first.
    if (change!.path === 'c/a') documents.commit([set('c/b', {})], null);
  });
  documents.onCommit(([change], by) => heard.push([change!.path, by]));
  documents.commit([set('c/a', {})], { uid: 'ann', token: {} });
  expect(heard).toEqual([
    ['c/a', 'ann'],
    ['c/b', undefined],
  ]);
});

it('allows documents of 1 MiB, even if they take more space on disk', () => {
  const documents = empty();
  // 'ä' takes two bytes in UTF-8, so the text has `size` bytes. At exactly 1 MiB the rest of the
  // document exceeds the limit; 100 bytes less leaves room for it.
  const commit = (size: number) => () =>
    documents.commit([set('c/a', { text: 'ä'.repeat(size / 2) })], null);
  expect(commit(1024 * 1024)).toThrow('larger than 1 MiB');
  expect(commit(1024 * 1024 - 100)).not.toThrow();
  // In the encoded form, each number takes at least 20 characters, together about 2 MB, so the
  // limit must not be measured on that text.
  const numbers = Array.from({ length: 100_000 }, (_, i) => i);
  expect(() => documents.commit([set('c/b', { numbers })], null)).not.toThrow();
});

// A document's path needs an even number of parts, none of them empty, so `c` and `c/a/d` fail as
// well.
it.each(['c', 'c//a', 'c/a/', 'c/..', 'c/__id__', 'c/a\u0001', 'c/a/d'])(
  'refuses the path %j',
  (path) => {
    expect(() => empty().commit([set(path, {})], null)).toThrow('is not the path of a document');
  },
);

it('marks all documents as newer than those that clients have cached', () => {
  const documents = empty();
  documents.commit([set('c/a', { n: 1 })], null);
  const { id, lastCommitTime } = documents;
  documents.markAllChanged();
  expect(documents.read('c/a')!.updated).toBeGreaterThan(lastCommitTime);
  expect(documents.id).not.toBe(id);
  documents.clear();
  expect(documents.read('c/a')).toBeUndefined();
});

it('does not create an index for each combination of fields', () => {
  const sqlite = new DatabaseSync(':memory:');
  const documents = new Documents(sqlite);
  const fields = ['a', 'b', 'c', 'd', 'e', 'f'];
  const record = (value: number) => Object.fromEntries(fields.map((field) => [field, value]));
  documents.commit([set('c/1', record(1)), set('c/2', record(2)), set('c/3', record(1))], null);
  const value = { integerValue: '1' };
  for (let mixture = 1; mixture < 2 ** fields.length; mixture++) {
    // Each bit of `mixture` stands for one field: 5 is binary 101 and picks `a` and `c`. Counting
    // from 1 to 63 covers every choice except the empty one.
    const chosen = fields.filter((_, at) => (mixture >> at) & 1);
    const either = [chosen.map((field) => ({ field, op: '==' as const, value }))];
    const found = documents.query({
      collection: 'c',
      alternatives: either,
      order: completeSortOrder([], either),
    });
    expect(found.map(({ path }) => path)).toEqual(['c/1', 'c/3']);
  }
  const known = sqlite.prepare(`SELECT name FROM sqlite_master WHERE name GLOB 'query_*'`);
  // One index per field has to serve all 63 queries.
  expect(known.all()).toHaveLength(fields.length);
});

it('keeps 300 indexes at most, whatever clients query', () => {
  const sqlite = new DatabaseSync(':memory:');
  const documents = new Documents(sqlite);
  const odd = Object.fromEntries(Array.from({ length: 400 }, (_, i) => [`odd${i}`, i]));
  documents.commit([set('c/b', { n: 2 }), set('c/a', { n: 1 }), set('c/odd', odd)], null);
  const sorted = (field: string) =>
    documents.query({
      collection: 'c',
      alternatives: [[]],
      order: completeSortOrder([{ field, descending: true }], [[]]),
    });
  const known = sqlite.prepare(`SELECT name FROM sqlite_master WHERE name GLOB 'query_*'`);
  // Fields that no document has must not lead to an index, or clients could create them by
  // inventing names.
  for (let i = 0; i < 400; i++) expect(sorted(`none${i}`)).toEqual([]);
  expect(known.all()).toEqual([]);
  for (let i = 0; i < 400; i++) {
    expect(sorted(`odd${i}`)).toHaveLength(1);
    // Repeated after each new field, so the order must stay right whatever happens to the indexes
    // meanwhile. `c/odd` has no `n` and is therefore not found.
    expect(sorted('n').map(({ path }) => path)).toEqual(['c/b', 'c/a']);
  }
  expect(known.all().length).toBeLessThanOrEqual(300);
});

it('keeps all confirmed writes when the process is killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'));
  const file = join(folder, 'data.sqlite');
  // Prints each number only after the database has confirmed the write.
  const program = `
    import { DatabaseSync } from 'node:sqlite';
    import { Documents } from ${JSON.stringify(new URL('documents.ts', import.meta.url).href)};
    const documents = new Documents(new DatabaseSync(${JSON.stringify(file)}));
    for (let n = 1; ; n++) {
      documents.commit([{ kind: 'set', path: 'c/' + n, fields: {} }], null);
      process.stdout.write(n + '\\n');
    }`;
  const writer = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let said = '';
  writer.stdout.on('data', (text) => {
    said += text;
    // 2000 characters are reached after roughly 500 numbers, well above the 100 expected below.
    // SIGKILL can't be caught, so the process gets no chance to tidy up.
    if (said.length > 2000) writer.kill('SIGKILL');
  });
  // 'close' comes after the output has ended, whereas 'exit' could come while numbers are still on
  // their way.
  await new Promise((resolve) => writer.on('close', resolve));
  // Counts line ends, so a number that was cut off doesn't count.
  const acknowledged = said.split('\n').length - 1;
  const sqlite = new DatabaseSync(file);
  const { stored } = sqlite.prepare('SELECT count(*) AS stored FROM documents').get()!;
  expect(acknowledged).toBeGreaterThan(100);
  // There may be more documents than numbers, since the process can die between a commit and its
  // output.
  expect(stored).toBeGreaterThanOrEqual(acknowledged);
  expect(sqlite.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
  sqlite.close();
  rmSync(folder, { recursive: true });
});
