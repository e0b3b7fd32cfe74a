import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { InUseError, openDatabase } from './file.ts';

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'store-'))));
afterEach(() => rmSync(folder, { recursive: true }));

it('lets one server at a time use the data', () => {
  const first = openDatabase(folder);
  expect(() => openDatabase(folder)).toThrow(InUseError);
  first.close();
  openDatabase(folder).close();
});

it('leaves the data of a newer version alone', () => {
  const sqlite = openDatabase(folder);
  sqlite.exec('CREATE TABLE later (x); PRAGMA user_version = 99');
  sqlite.close();
  expect(() => openDatabase(folder)).toThrow(/newer version.*update this one/);
});

it.each([
  ['the file is no database', 0],
  ['a part of the file is', 4096],
])('says that the data is damaged when %s, and leaves it as it is', (_, place) => {
  const sqlite = openDatabase(folder);
  sqlite.exec(`CREATE TABLE goods (name); INSERT INTO goods VALUES ('tea')`);
  sqlite.close();
  const path = join(folder, 'store.sqlite');
  const bytes = readFileSync(path).fill('x', place, place + 4096);
  writeFileSync(path, bytes);
  expect(() => openDatabase(folder)).toThrow(/is damaged: put a copy/);
  expect(readFileSync(path).equals(bytes)).toBe(true);
});
