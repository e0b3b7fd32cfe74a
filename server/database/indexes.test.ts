import { expect, it } from 'vitest';
import { type IndexFile, Indexes } from './indexes.ts';
import { type Condition, completeSortOrder } from './query.ts';

const up = (fieldPath: string) => ({ fieldPath, order: 'ASCENDING' as const });
const down = (fieldPath: string) => ({ fieldPath, order: 'DESCENDING' as const });
const has = (fieldPath: string) => ({ fieldPath, arrayConfig: 'CONTAINS' as const });
const index = (...fields: IndexFile['indexes'][number]['fields']) => ({
  collectionGroup: 'orders',
  queryScope: 'COLLECTION' as const,
  fields,
});

const indexes = new Indexes({
  indexes: [
    index(up('userId'), down('createdAt')),
    index(up('status'), down('createdAt')),
    index(has('tags'), down('createdAt')),
    index(up('city'), up('createdAt')),
  ],
});

const is = (field: string, op: Condition['op'] = '=='): Condition => ({
  field,
  op,
  value: { integerValue: '1' },
});

function demand(conditions: Condition[], field?: string, direction = 'down') {
  const given = field ? [{ field, descending: direction === 'down' }] : [];
  const either = [conditions];
  const order = completeSortOrder(given, either);
  return () => indexes.demand({ collection: 'shops/1/orders', either, order });
}

it.each([
  ['no filter, one order', demand([], 'createdAt')],
  ['equalities alone', demand([is('a'), is('b'), is('c')])],
  ['a range in its own order', demand([is('total', '>')], 'total', 'up')],
  ['the index itself', demand([is('userId')], 'createdAt')],
  ['two indexes together', demand([is('userId'), is('status')], 'createdAt')],
  ['a list and an equality', demand([is('tags', 'array-contains'), is('status')], 'createdAt')],
])('served: %s', (_, query) => expect(query).not.toThrow());

it.each([
  ['another direction', demand([is('userId')], 'createdAt', 'up')],
  ['another field', demand([is('total')], 'createdAt')],
  ['only some of the filters', demand([is('userId'), is('city')], 'createdAt')],
  ['an equality where the list is indexed', demand([is('tags')], 'createdAt')],
  ['a range beside an equality', demand([is('userId'), is('total', '>')])],
  ['two orders', demand([is('total', '>'), is('weight', '<')])],
])('missing: %s', (_, query) =>
  expect(query).toThrow(/requires an index.*"collectionGroup":"orders"/),
);
