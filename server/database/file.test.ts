import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DatabaseInUseError, openDatabase } from './file.ts';

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'store-'))));
afterEach(() => rmSync(folder, { recursive: true }));

it('lets only one server at a time use the data', () => {
  const first = openDatabase(folder);
  expect(() => openDatabase(folder)).toThrow(DatabaseInUseError);
  first.close();
  openDatabase(folder).close();
});

it('checks a copied file for damage, but not the file of a killed server', () => {
  const readThrough = vi.spyOn(DatabaseSync.prototype, 'prepare');
  const checks = () => readThrough.mock.calls.filter(([sql]) => sql.includes('quick_check')).length;
  const file = JSON.stringify(new URL('file.ts', import.meta.url).href);
  const killed = `const { openDatabase } = await import(${file});
    const sqlite = openDatabase(${JSON.stringify(folder)});
    sqlite.exec('CREATE TABLE goods (name)');
    for (let n = 0; n < 50; n++) {
      sqlite.exec('BEGIN');
      sqlite.exec('INSERT INTO goods VALUES (randomblob(100000))');
      sqlite.exec('COMMIT');
    }
    process.kill(process.pid, 'SIGKILL');`;
  expect(spawnSync(process.execPath, ['--input-type=module', '-e', killed]).signal).toBe('SIGKILL');
  const copy = join(folder, 'copy');
  cpSync(join(folder, 'store.sqlite'), join(copy, 'store.sqlite'), { preserveTimestamps: true });
  cpSync(join(folder, 'written'), join(copy, 'written'));
  const sqlite = openDatabase(folder);
  expect(sqlite.prepare('SELECT count(*) AS n FROM goods').get()).toEqual({ n: 50 });
  sqlite.close();
  expect(checks()).toBe(0);
  openDatabase(copy).close();
  expect(checks()).toBe(1);
});

it('refuses to open the data of a newer version', () => {
  const sqlite = openDatabase(folder);
  sqlite.exec('CREATE TABLE later (x); PRAGMA user_version = 99');
  sqlite.close();
  expect(() => openDatabase(folder)).toThrow(/newer version.*update this one/);
});

it.each([
  ['the file is not a database', 0],
  ['a part of the file is overwritten', 4096],
])('reports damaged data if %s, and does not change the file', (_, place) => {
  const sqlite = openDatabase(folder);
  sqlite.exec(`CREATE TABLE goods (name); INSERT INTO goods VALUES ('tea')`);
  sqlite.close();
  const path = join(folder, 'store.sqlite');
  const bytes = readFileSync(path).fill('x', place, place + 4096);
  writeFileSync(path, bytes);
  expect(() => openDatabase(folder)).toThrow(/is damaged: restore the folder/);
  expect(readFileSync(path).equals(bytes)).toBe(true);
});
