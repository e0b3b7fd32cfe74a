// Refuses queries that need a composite index which `firestore.indexes.json` lacks. SQLite could run them, but the hosted
// database would refuse them in production.
import { DatabaseError } from './errors.ts';
import { type Condition, NAME_FIELD, type Query, lastSegment } from './query.ts';

interface IndexField {
  fieldPath: string;
  order?: 'ASCENDING' | 'DESCENDING';
  arrayConfig?: 'CONTAINS';
}

interface Index {
  collectionGroup: string;
  queryScope: 'COLLECTION' | 'COLLECTION_GROUP';
  fields: IndexField[];
}

export interface IndexFile {
  indexes: Index[];
}

const MAX_CHECKED_QUERIES = 1000;

export class Indexes {
  private readonly file: IndexFile;
  /** Queries that are known to have an index, as JSON. */
  private readonly checkedQueries = new Set<string>();

  constructor(file: IndexFile) {
    this.file = file;
  }

  checkQuery(query: Query): void {
    for (const conditions of query.alternatives) {
      const filters = filtersOf(conditions);
      const order = orderOf(query, filters);
      const index: Index = {
        collectionGroup: lastSegment(query.collection),
        queryScope: 'COLLECTION',
        fields: [...filters, ...order],
      };
      const text = JSON.stringify(index);
      if (this.checkedQueries.has(text)) continue;
      if (!this.hasIndexFor(index, filters, order)) {
        throw new DatabaseError(
          'FAILED_PRECONDITION',
          `The query requires an index. Add it to firestore.indexes.json: ${text}`,
        );
      }
      if (this.checkedQueries.size === MAX_CHECKED_QUERIES) this.checkedQueries.clear();
      this.checkedQueries.add(text);
    }
  }

  private hasIndexFor(index: Index, filters: IndexField[], order: IndexField[]): boolean {
    const isEqualitiesAlone = !order.length && filters.every((filter) => filter.order);
    // The hosted database has an index for each single field, which is enough for these queries.
    if (isEqualitiesAlone || index.fields.length === 1) return true;
    // Indexes that end with the query's sort order can be combined: each serves some of the filters.
    const usableFields = this.file.indexes
      .filter(
        ({ collectionGroup, queryScope }) =>
          collectionGroup === index.collectionGroup && queryScope === index.queryScope,
      )
      .map(({ fields }) => fields.filter(({ fieldPath }) => fieldPath !== NAME_FIELD))
      .filter((fields) => {
        const start = fields.length - order.length;
        return (
          start >= 0 &&
          order.every((field, i) => isSame(field, fields[start + i]!)) &&
          fields
            .slice(0, start)
            .every((field) => filters.some((filter) => canServeFilter(field, filter)))
        );
      });
    return (
      usableFields.length > 0 &&
      filters.every((filter) => usableFields.flat().some((field) => canServeFilter(field, filter)))
    );
  }
}

const isSame = (a: IndexField, b: IndexField) =>
  a.fieldPath === b.fieldPath && a.order === b.order && a.arrayConfig === b.arrayConfig;

/** Whether an index field serves a filter. Its direction doesn't matter for equality filters. */
const canServeFilter = (field: IndexField, filter: IndexField) =>
  field.fieldPath === filter.fieldPath && field.arrayConfig === filter.arrayConfig;

function filtersOf(conditions: Condition[]): IndexField[] {
  const filters = new Map<string, IndexField>();
  for (const { field, op } of conditions) {
    if (field === NAME_FIELD) continue;
    if (op === '==') filters.set(field, { fieldPath: field, order: 'ASCENDING' });
    if (op === 'array-contains')
      filters.set(`${field}[]`, { fieldPath: field, arrayConfig: 'CONTAINS' });
  }
  return [...filters.values()];
}

const orderOf = (query: Query, filters: IndexField[]): IndexField[] =>
  query.order
    .filter(({ field }) => field !== NAME_FIELD)
    .filter(({ field }) => !filters.some((filter) => filter.order && filter.fieldPath === field))
    .map(({ field, descending }) => ({
      fieldPath: field,
      order: descending ? 'DESCENDING' : 'ASCENDING',
    }));
