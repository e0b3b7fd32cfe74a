import { DatabaseSync } from 'node:sqlite';
import { expect, it } from 'vitest';
import { Documents } from '../../database/documents.ts';
import { Reference } from '../../database/values.ts';
import { LocalDb } from './db.ts';

const store = () => new LocalDb(new Documents(new DatabaseSync(':memory:')));

it('gives back what only phones write', async () => {
  const db = store();
  const data = { bytes: new Uint8Array([0, 255]), other: new Reference('c/b') };
  await db.set('c/a', data);
  expect((await db.get('c/a'))!.data).toEqual(data);
});

it('wants the index that the hosted database would want', async () => {
  const asked = store().query('c', { where: [['even', '==', true]], orderBy: [['n', 'asc']] });
  await expect(asked).rejects.toThrow('requires an index');
});
