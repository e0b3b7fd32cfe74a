// Runs queries in SQLite. Each kind of query gets its own index when it is first used, so that reading a page takes the same time
// in a small and a large collection. The indexes that haven't been used for longest are dropped.
import { createHash } from 'node:crypto';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { parseFieldPath, valueAt } from './field-path.ts';
import { runInTransaction } from './file.ts';
import { NULL_KEY, compareKeys, comparisonKey, escapeFieldName, keyAfterType } from './keys.ts';
import {
  type Bound,
  type Condition,
  NAME_FIELD,
  type Query,
  type SortField,
  cursorKeys,
  keyFor,
  keyRange,
  lastSegment,
} from './query.ts';
import type { EncodedFields } from './values.ts';

export interface Row {
  path: string;
  data: string;
  created: number;
  updated: number;
}

/** The index that SQLite itself creates for the primary key. */
const PATH_INDEX = 'sqlite_autoindex_documents_1';

/** The maximum number of indexes to keep, because each one slows down writes. The app itself needs about 150. */
const MAX_INDEXES = 300;

/** The maximum number of field names to remember for a collection. Beyond that, any field is assumed to exist. */
const MAX_FIELDS = 2000;

/**
 * If a condition has at most this many matches, they are looked up first, then filtered and sorted. With more matches, it is
 * faster to walk through the documents in sort order.
 */
const MAX_RARE_MATCHES = 500;

export class QueryEngine {
  private readonly sqlite: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();
  /** Names of the indexes, the most recently used last. */
  private readonly indexes: Set<string>;
  /** The array fields that have been queried, by the last part of the collection's path. */
  private readonly arrayFields = new Map<string, Set<string>>();
  /** The names of all fields that documents have or once had. A query on any other field finds nothing, so it needs no index. */
  private readonly fields = new Map<string, Set<string>>();

  constructor(sqlite: DatabaseSync) {
    this.sqlite = sqlite;
    // `elements` has one row for each element of an array, but only for the fields in `element_fields`, which have been queried.
    sqlite.exec(`
      CREATE TABLE IF NOT EXISTS elements (
        inside TEXT, field TEXT, value TEXT, document TEXT,
        PRIMARY KEY (inside, field, value, document)
      ) WITHOUT ROWID;
      CREATE INDEX IF NOT EXISTS elements_document ON elements (document);
      CREATE TABLE IF NOT EXISTS element_fields (
        collection TEXT, field TEXT, PRIMARY KEY (collection, field)
      ) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS fields AS
        SELECT DISTINCT collection, key AS field FROM documents, json_each(documents.keys);
    `);
    for (const [table, fieldsByCollection] of [
      ['element_fields', this.arrayFields],
      ['fields', this.fields],
    ] as const) {
      for (const { collection, field } of sqlite.prepare(`SELECT * FROM ${table}`).all()) {
        fieldsOf(fieldsByCollection, collection as string).add(field as string);
      }
    }
    const indexRows = sqlite
      .prepare(`SELECT name FROM sqlite_master WHERE name GLOB 'query_*'`)
      .all();
    this.indexes = new Set(indexRows.map(({ name }) => name as string));
  }

  /** Returns the rows that match one alternative of the query, sorted. */
  find(query: Query, conditions: Condition[], limit?: number, changedSince?: number): Row[] {
    if (!this.areFieldsKnown(query, conditions)) return [];
    const { from, where, order, values } = this.plan(query, conditions, limit !== undefined);
    if (changedSince !== undefined) {
      where.push('updated > ?');
      values.push(changedSince);
    }
    const sql = `SELECT path, data, created, updated FROM ${from}
      WHERE ${where.join(' AND ')} ORDER BY ${order.join(', ')} LIMIT ?`;
    return this.prepare(sql).all(...values, limit ?? -1) as unknown as Row[];
  }

  count(query: Query, conditions: Condition[], limit?: number): number {
    if (!this.areFieldsKnown(query, conditions)) return 0;
    const { from, where, values } = this.plan(query, conditions, true);
    const sql = `SELECT count(*) AS count FROM
      (SELECT 1 FROM ${from} WHERE ${where.join(' AND ')} LIMIT ?)`;
    return this.prepare(sql).get(...values, limit ?? -1)!['count'] as number;
  }

  /** Updates the stored array elements of a document that was written or deleted. */
  updateArrayElements(path: string, parent: string, fields?: EncodedFields): void {
    const arrayFields = this.arrayFields.get(lastSegment(parent));
    if (!arrayFields?.size) return;
    this.prepare('DELETE FROM elements WHERE document = ?').run(path);
    if (fields) for (const field of arrayFields) this.addElements(path, parent, field, fields);
  }

  /** Remembers the names of fields. Must be called before documents with these fields are written. */
  rememberFields(collection: string, fields: string[]): void {
    const knownFields = fieldsOf(this.fields, collection);
    const newFields = fields.filter((field) => !knownFields.has(field));
    if (!newFields.length || knownFields.size > MAX_FIELDS) return;
    this.prepare('INSERT INTO fields SELECT ?, value FROM json_each(?)').run(
      collection,
      JSON.stringify(newFields),
    );
    for (const field of newFields) knownFields.add(field);
  }

  private areFieldsKnown(query: Query, conditions: Condition[]): boolean {
    const knownFields = this.fields.get(lastSegment(query.collection)) ?? new Set();
    const fields = [...conditions, ...query.order].map(({ field }) => field);
    return (
      knownFields.size > MAX_FIELDS ||
      fields.every((field) => field === NAME_FIELD || knownFields.has(escapeFieldName(field)))
    );
  }

  prepare(sql: string): StatementSync {
    let statement = this.statements.get(sql);
    if (!statement) this.statements.set(sql, (statement = this.sqlite.prepare(sql)));
    return statement;
  }

  private addElements(path: string, parent: string, field: string, fields: EncodedFields): void {
    const insert = this.prepare('INSERT OR IGNORE INTO elements VALUES (?, ?, ?, ?)');
    for (const element of valueAt(fields, parseFieldPath(field))?.arrayValue?.values ?? []) {
      insert.run(parent, field, comparisonKey(element), path);
    }
  }

  private ensureElements(collection: string, field: string): void {
    const fields = fieldsOf(this.arrayFields, collection);
    if (fields.has(field)) return;
    const arrayRowsSql = `FROM documents WHERE collection = ? AND ${column(field)} > ? AND ${column(field)} < ?`;
    const sqlValues = [collection, EMPTY_ARRAY_KEY, keyAfterType(EMPTY_ARRAY_KEY)];
    // As long as no document has an array in this field, there are no elements to store.
    if (!this.sqlite.prepare(`SELECT 1 ${arrayRowsSql} LIMIT 1`).get(...sqlValues)) return;
    runInTransaction(this.sqlite, () => {
      const rows = this.sqlite
        .prepare(`SELECT path, parent, data ${arrayRowsSql}`)
        .iterate(...sqlValues);
      for (const { path, parent, data } of rows as Iterable<Record<string, string>>) {
        this.addElements(path!, parent!, field, JSON.parse(data!) as EncodedFields);
      }
      this.prepare('INSERT INTO element_fields VALUES (?, ?)').run(collection, field);
    });
    fields.add(field);
  }

  private plan(query: Query, conditions: Condition[], isPage: boolean): QueryPlan {
    const collection = lastSegment(query.collection);
    const where = [`collection = ${quoteSql(collection)}`, 'parent = ?'];
    const values: (string | number)[] = [query.collection];
    const addCondition = (sql: string, ...keys: (string | number)[]) => {
      where.push(sql);
      values.push(...keys);
    };

    const fixedFields = new Set<string>();
    for (const { field, op, value } of conditions) {
      if (op === '==') {
        addCondition(`${column(field)} = ?`, keyFor(field, value));
        fixedFields.add(field);
      } else if (op === '!=') {
        addCondition(`${column(field)} NOT IN (?, ?)`, NULL_KEY, keyFor(field, value));
      }
    }
    for (const { field } of query.order) {
      const { low, high } = findKeyRange(query, conditions, field);
      if (low) addCondition(`${column(field)} ${low.isOpen ? '>' : '>='} ?`, low.key);
      if (high) addCondition(`${column(field)} ${high.isOpen ? '<' : '<='} ?`, high.key);
    }
    if (query.start) addCondition(...createCursorCondition(query, query.start, 'after'));
    if (query.end) addCondition(...createCursorCondition(query, query.end, 'before'));

    let from: string | undefined;
    for (const { field, op, value } of conditions) {
      if (op !== 'array-contains') continue;
      this.ensureElements(collection, field);
      const element = [query.collection, field, comparisonKey(value)];
      if (!from && !(isPage && this.hasManyMatches(element))) {
        from = `elements CROSS JOIN documents INDEXED BY ${PATH_INDEX} ON path = document`;
        addCondition(ELEMENT_CONDITION, ...element);
      } else {
        const subquery = `SELECT 1 FROM elements WHERE ${ELEMENT_CONDITION} AND document = path`;
        addCondition(`EXISTS (${subquery})`, ...element);
      }
    }

    const order = query.order.filter(({ field }) => !fixedFields.has(field));
    const isUnordered = order.every(({ field }) => field === NAME_FIELD);
    const indexedFields =
      isUnordered && fixedFields.size > 1
        ? this.chooseIndexedField(query, conditions, order)
        : fixedFields;
    from ??= `documents INDEXED BY ${this.index(collection, indexedFields, order)}`;
    const sortColumns = order.map(
      ({ field, descending }) => column(field) + (descending ? ' DESC' : ''),
    );
    return { from, where, values, order: sortColumns.length ? sortColumns : ['path'] };
  }

  /**
   * For queries with several equality conditions: returns one field with few matches, whose index is used. Those rows are then
   * filtered by the other conditions. An index for each combination of fields would let a guest's odd queries block the server.
   */
  private chooseIndexedField(
    query: Query,
    conditions: Condition[],
    order: SortField[],
  ): Set<string> {
    const collection = lastSegment(query.collection);
    const equalities = conditions.filter(({ op }) => op === '==');
    const isRare = ({ field, value }: Condition) => {
      const subquery = `SELECT 1 FROM documents INDEXED BY ${this.index(collection, new Set([field]), order)}
        WHERE collection = ${quoteSql(collection)} AND parent = ? AND ${column(field)} = ? LIMIT ${MAX_RARE_MATCHES + 1}`;
      const row = this.prepare(`SELECT count(*) AS count FROM (${subquery})`);
      return (
        (row.get(query.collection, keyFor(field, value))!['count'] as number) <= MAX_RARE_MATCHES
      );
    };
    return new Set([(equalities.find(isRare) ?? equalities[0]!).field]);
  }

  private hasManyMatches(element: string[]): boolean {
    const subquery = `SELECT 1 FROM elements WHERE ${ELEMENT_CONDITION} LIMIT ${MAX_RARE_MATCHES + 1}`;
    const row = this.prepare(`SELECT count(*) AS count FROM (${subquery})`).get(...element);
    return (row!['count'] as number) > MAX_RARE_MATCHES;
  }

  /**
   * Returns the name of the index for a query, and creates the index if there is none. It contains the `fixedFields`, then those
   * of the sort order.
   */
  private index(collection: string, fixedFields: Set<string>, order: SortField[]): string {
    // SQLite can read an index backwards, so a sort order and its reverse share one index.
    const isReversed = order[0]?.descending ?? false;
    const columns = [
      'parent',
      ...[...fixedFields].sort().map(column),
      ...order.map(
        ({ field, descending }) => column(field) + (descending === isReversed ? '' : ' DESC'),
      ),
    ];
    const definition = `documents (${columns.join(', ')}) WHERE collection = ${quoteSql(collection)}`;
    const name = `query_${createHash('sha256').update(definition).digest('hex').slice(0, 20)}`;
    if (!this.indexes.delete(name)) this.sqlite.exec(`CREATE INDEX ${name} ON ${definition}`);
    this.indexes.add(name);
    if (this.indexes.size > MAX_INDEXES) this.dropOldest();
    return name;
  }

  private dropOldest(): void {
    // Cached statements may refer to the dropped index.
    this.statements.clear();
    for (const name of [...this.indexes].slice(0, -MAX_INDEXES)) {
      this.sqlite.exec(`DROP INDEX ${name}`);
      this.indexes.delete(name);
    }
  }
}

interface QueryPlan {
  from: string;
  where: string[];
  values: (string | number)[];
  order: string[];
}

function fieldsOf(fieldsByCollection: Map<string, Set<string>>, collection: string): Set<string> {
  let fields = fieldsByCollection.get(collection);
  if (!fields) fieldsByCollection.set(collection, (fields = new Set()));
  return fields;
}

/** The key of an empty array, which sorts before all other arrays. */
const EMPTY_ARRAY_KEY = comparisonKey({ arrayValue: {} });

const ELEMENT_CONDITION = 'inside = ? AND field = ? AND value = ?';

const quoteSql = (text: string) => `'${text.replaceAll("'", "''")}'`;

const column = (field: string) =>
  field === NAME_FIELD ? 'path' : `(keys ->> '$."${escapeFieldName(field)}"')`;

/**
 * Returns the range of keys in which a field of the sort order must lie. It has at most one lower and one upper bound: given two
 * lower bounds, SQLite may start at the smaller one and read all rows between them.
 */
function findKeyRange(query: Query, conditions: Condition[], field: string) {
  const ranges = conditions
    .filter((condition) => condition.field === field && /^[<>]/.test(condition.op))
    .map(keyRange);
  // Skips documents without this field, which have no key for it.
  if (field !== NAME_FIELD) ranges.push({ low: { key: '' } });
  const [firstSortField] = query.order;
  for (const [cursor, isStart] of [
    [query.start, true],
    [query.end, false],
  ] as const) {
    const key = cursor && cursorKeys(query, cursor)[0];
    if (key === undefined || field !== firstSortField!.field) continue;
    ranges.push(isStart === firstSortField!.descending ? { high: { key } } : { low: { key } });
  }
  return {
    low: findTightestBound(
      ranges.map(({ low }) => low),
      1,
    ),
    high: findTightestBound(
      ranges.map(({ high }) => high),
      -1,
    ),
  };
}

function findTightestBound(bounds: (Bound | undefined)[], side: 1 | -1): Bound | undefined {
  return bounds.reduce((tightest, bound) => {
    if (!tightest || !bound) return tightest ?? bound;
    const distance = side * compareKeys(bound.key, tightest.key);
    return distance > 0 || (distance === 0 && bound.isOpen) ? bound : tightest;
  }, undefined);
}

/** Returns the SQL condition that a document comes after (or before) the cursor, comparing field by field. */
function createCursorCondition(
  query: Query,
  cursor: NonNullable<Query['start']>,
  side: 'after' | 'before',
): [sql: string, ...keys: string[]] {
  const keys = cursorKeys(query, cursor);
  const isIncluded = cursor.before === (side === 'after');
  const values: string[] = [];
  const buildCondition = (i: number): string => {
    if (i === keys.length) return isIncluded ? 'TRUE' : 'FALSE';
    const { field, descending } = query.order[i]!;
    const operator = descending === (side === 'after') ? '<' : '>';
    values.push(keys[i]!, keys[i]!);
    return `(${column(field)} ${operator} ? OR ${column(field)} = ? AND ${buildCondition(i + 1)})`;
  };
  return [buildCondition(0), ...values];
}
