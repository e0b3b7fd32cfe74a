/*
 * Checks which queries `checkQuery` lets through and which it refuses, given a small set of
 * composite indexes. `demand` builds each query while the tables are set up and returns a function
 * that runs the check, so that a refusal is thrown inside `expect`. The cases share one `Indexes`
 * object, which remembers only accepted queries.
 */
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

/**
 * Only the `city` index ends with an ascending `createdAt`, so it can't be combined with the
 * others for a descending sort.
 */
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

/**
 * A range filter only counts through the sort order, so the order has to be completed even if no
 * `field` is given.
 */
function demand(conditions: Condition[], field?: string, direction = 'down') {
  const given = field ? [{ field, descending: direction === 'down' }] : [];
  const either = [conditions];
  const order = completeSortOrder(given, either);
  return () => indexes.checkQuery({ collection: 'shops/1/orders', alternatives: either, order });
}

it.each([
  ['one sort field and no filter', demand([], 'createdAt')],
  ['only equality filters', demand([is('a'), is('b'), is('c')])],
  ['a range on the sort field', demand([is('total', '>')], 'total', 'up')],
  ['an index of its own', demand([is('userId')], 'createdAt')],
  ['two indexes that serve it together', demand([is('userId'), is('status')], 'createdAt')],
  [
    'an array filter and an equality filter',
    demand([is('tags', 'array-contains'), is('status')], 'createdAt'),
  ],
])('accepts a query with %s', (_, query) => expect(query).not.toThrow());

// The index on `tags` can't serve `==`, because its field has an `arrayConfig` and the filter has
// none.
it.each([
  ['another sort direction than the index', demand([is('userId')], 'createdAt', 'up')],
  ['a filter on a field without an index', demand([is('total')], 'createdAt')],
  ['an index for only some of its filters', demand([is('userId'), is('city')], 'createdAt')],
  ['an equality filter on a field that is indexed as an array', demand([is('tags')], 'createdAt')],
  ['a range and an equality filter on different fields', demand([is('userId'), is('total', '>')])],
  ['ranges on two fields', demand([is('total', '>'), is('weight', '<')])],
])('refuses a query with %s', (_, query) =>
  expect(query).toThrow(/requires an index.*"collectionGroup":"orders"/),
);
