import { DatabaseSync } from 'node:sqlite';
import { expect, it, vi } from 'vitest';
import { Documents } from '../../database/documents.ts';
import { Reference } from '../../database/values.ts';
import { increment } from '../../db.ts';
import { runOnBehalfOf } from '../../fair-turns.ts';
import { LocalDb } from './db.ts';

const store = () => new LocalDb(new Documents(new DatabaseSync(':memory:')));

it('returns values of types that only clients write', async () => {
  const db = store();
  const data = { bytes: new Uint8Array([0, 255]), other: new Reference('c/b') };
  await db.set('c/a', data);
  expect((await db.get('c/a'))!.data).toEqual(data);
});

it('runs a long transaction without letting other writes in between', async () => {
  const db = store();
  await db.set('c/a', { n: 0 });
  // Each time the clock is read, the time for the current request is up (see `fair-turns.ts`).
  let time = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 100));
  const short: Promise<void>[] = [];
  await db.transaction(async (documents) => {
    const { n } = (await documents.get<{ n: number }>('c/a'))!.data;
    short.push(runOnBehalfOf('meera', () => db.update('c/a', { n: increment(1) })));
    for (let other = 0; other < 10; other++) await db.get(`c/${other}`);
    documents.update('c/a', { n: n + 1 });
  });
  await Promise.all(short);
  expect([short.length, (await db.get('c/a'))!.data]).toEqual([1, { n: 2 }]);
});

it('refuses a query for which the hosted database needs an index', async () => {
  const asked = store().query('c', { where: [['even', '==', true]], orderBy: [['n', 'asc']] });
  await expect(asked).rejects.toThrow('requires an index');
});
