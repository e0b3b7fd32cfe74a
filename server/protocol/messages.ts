// Converts documents, queries, writes and errors from and to the form in which the SDK sends them.
import { formatTimestamp, parseTimestamp } from '../database/clock.ts';
import { type StoredDocument, checkPath } from '../database/documents.ts';
import { type DatabaseErrorCode, DatabaseError, invalidArgument } from '../database/errors.ts';
import { formatFieldPath, parseFieldPath } from '../database/field-path.ts';
import {
  type Cursor,
  type Filter,
  NAME_FIELD,
  type Query,
  completeSortOrder,
  expandFilter,
} from '../database/query.ts';
import { type EncodedFields, type EncodedValue, NULL, parseReference } from '../database/values.ts';
import type { Transform, Write } from '../database/writes.ts';

/** Such as `projects/P/databases/(default)`. The client chooses the name. */
export type DatabaseName = string;

export const documentName = (database: DatabaseName, path: string) =>
  `${database}/documents/${path}`;

export const toDocumentJson = (database: DatabaseName, document: StoredDocument) => ({
  name: documentName(database, document.path),
  fields: document.fields,
  createTime: formatTimestamp(document.created),
  updateTime: formatTimestamp(document.updated),
});

interface SentFilter {
  compositeFilter?: { op: 'AND' | 'OR'; filters: SentFilter[] };
  fieldFilter?: { field: { fieldPath: string }; op: string; value: EncodedValue };
  unaryFilter?: { field: { fieldPath: string }; op: string };
}

export interface SentQuery {
  from?: { collectionId: string; allDescendants?: boolean }[];
  where?: SentFilter;
  orderBy?: { field: { fieldPath: string }; direction?: string }[];
  startAt?: { values?: EncodedValue[]; before?: boolean };
  endAt?: { values?: EncodedValue[]; before?: boolean };
  limit?: number | { value: number };
}

export function parseQuery(parent: string, sentQuery: SentQuery): Query {
  const { collectionId, allDescendants } = sentQuery.from?.[0] ?? {};
  if (!collectionId) throw invalidArgument('The query names no collection.');
  if (allDescendants) {
    throw new DatabaseError('PERMISSION_DENIED', 'No rule is for all collections of one name.');
  }
  const parentPath = parseReference(parent);
  const collection = parentPath ? `${parentPath}/${collectionId}` : collectionId;
  checkPath(collection, 'collection');
  const alternatives = sentQuery.where ? expandFilter(filterFrom(sentQuery.where)) : [[]];
  const order = (sentQuery.orderBy ?? []).map(({ field, direction }) => ({
    field: fieldFrom(field.fieldPath),
    descending: direction === 'DESCENDING',
  }));
  return {
    collection,
    alternatives,
    order: completeSortOrder(order, alternatives),
    start: cursorFrom(sentQuery.startAt),
    end: cursorFrom(sentQuery.endAt),
    limit: parseLimit(
      typeof sentQuery.limit === 'object' ? sentQuery.limit.value : sentQuery.limit,
    ),
  };
}

function parseLimit(value?: number): number | undefined {
  if (value === undefined || (Number.isSafeInteger(value) && value >= 0)) return value;
  throw invalidArgument(`"${value}" isn't a number of documents.`);
}

const cursorFrom = (sentCursor?: {
  values?: EncodedValue[];
  before?: boolean;
}): Cursor | undefined =>
  sentCursor && { values: sentCursor.values ?? [], before: sentCursor.before ?? false };

const fieldFrom = (text: string) =>
  text === NAME_FIELD ? NAME_FIELD : formatFieldPath(parseFieldPath(text));

const FIELD_FILTERS: Record<string, Extract<Filter, { field: string }>['op']> = {
  EQUAL: '==',
  NOT_EQUAL: '!=',
  LESS_THAN: '<',
  LESS_THAN_OR_EQUAL: '<=',
  GREATER_THAN: '>',
  GREATER_THAN_OR_EQUAL: '>=',
  ARRAY_CONTAINS: 'array-contains',
  ARRAY_CONTAINS_ANY: 'array-contains-any',
  IN: 'in',
};

const NAN: EncodedValue = { doubleValue: 'NaN' };
const UNARY_FILTERS: Record<string, { op: '==' | '!='; value: EncodedValue }> = {
  IS_NULL: { op: '==', value: NULL },
  IS_NOT_NULL: { op: '!=', value: NULL },
  IS_NAN: { op: '==', value: NAN },
  IS_NOT_NAN: { op: '!=', value: NAN },
};

function filterFrom({ compositeFilter, fieldFilter, unaryFilter }: SentFilter): Filter {
  if (compositeFilter) {
    const filters = compositeFilter.filters.map(filterFrom);
    return compositeFilter.op === 'OR' ? { or: filters } : { and: filters };
  }
  if (fieldFilter) {
    const op = FIELD_FILTERS[fieldFilter.op];
    if (op) {
      return {
        field: fieldFrom(fieldFilter.field.fieldPath),
        op,
        value: fieldFilter.value,
      };
    }
  }
  const unaryCondition = unaryFilter && UNARY_FILTERS[unaryFilter.op];
  if (!unaryCondition) throw invalidArgument('The query has an unknown filter.');
  return { field: fieldFrom(unaryFilter.field.fieldPath), ...unaryCondition };
}

interface SentTransform {
  fieldPath: string;
  setToServerValue?: string;
  increment?: EncodedValue;
  appendMissingElements?: { values?: EncodedValue[] };
  removeAllFromArray?: { values?: EncodedValue[] };
}

export interface SentWrite {
  update?: { name: string; fields?: EncodedFields };
  updateMask?: { fieldPaths?: string[] };
  updateTransforms?: SentTransform[];
  delete?: string;
  verify?: string;
  currentDocument?: { exists?: boolean; updateTime?: string };
}

/**
 * The maximum number of documents in one request, because other requests have to wait while the access rules are checked for all
 * of them. No cart has more lines.
 */
const MAX_DOCUMENTS = 500;

export function expectBatchWithinLimit<T>(batch: T[]): T[] {
  if (batch.length > MAX_DOCUMENTS)
    throw invalidArgument(`A request may be for ${MAX_DOCUMENTS} documents at most.`);
  return batch;
}

export const parseWrites = (sentWrites: SentWrite[] = []): Write[] =>
  expectBatchWithinLimit(sentWrites).map(writeFrom);

function writeFrom(sentWrite: SentWrite): Write {
  const { exists, updateTime } = sentWrite.currentDocument ?? {};
  const expect = {
    exists,
    updated: updateTime === undefined ? undefined : parseTimestamp(updateTime),
  };
  if (sentWrite.update) {
    return {
      kind: 'set',
      path: parseReference(sentWrite.update.name),
      expect,
      fields: sentWrite.update.fields ?? {},
      mask: sentWrite.updateMask && (sentWrite.updateMask.fieldPaths ?? []).map(parseFieldPath),
      transforms: sentWrite.updateTransforms?.map(transformFrom),
    };
  }
  if (sentWrite.delete) return { kind: 'delete', path: parseReference(sentWrite.delete), expect };
  if (sentWrite.verify) return { kind: 'verify', path: parseReference(sentWrite.verify), expect };
  throw invalidArgument('This kind of write is unknown.');
}

function transformFrom(sentTransform: SentTransform): Transform {
  const field = parseFieldPath(sentTransform.fieldPath);
  if (sentTransform.setToServerValue === 'REQUEST_TIME') return { field, to: 'serverTime' };
  const { increment, appendMissingElements, removeAllFromArray } = sentTransform;
  if (increment) return { field, to: 'increment', by: increment };
  if (appendMissingElements) return { field, to: 'union', by: appendMissingElements.values ?? [] };
  if (removeAllFromArray) return { field, to: 'difference', by: removeAllFromArray.values ?? [] };
  throw invalidArgument(`"${sentTransform.fieldPath}" is changed in an unknown way.`);
}

const ERROR_CODES: Record<DatabaseErrorCode, [code: number, status: number]> = {
  INVALID_ARGUMENT: [3, 400],
  NOT_FOUND: [5, 404],
  ALREADY_EXISTS: [6, 409],
  PERMISSION_DENIED: [7, 403],
  FAILED_PRECONDITION: [9, 400],
  ABORTED: [10, 409],
  OUT_OF_RANGE: [11, 400],
  UNIMPLEMENTED: [12, 501],
  UNAVAILABLE: [14, 503],
  UNAUTHENTICATED: [16, 401],
};

export interface Failure {
  reason: DatabaseErrorCode;
  code: number;
  httpStatus: number;
  message: string;
}

/** SQLite's codes for temporary errors: busy, read or write error, disk full. */
const TEMPORARY_ERRORS = new Set([5, 10, 13]);

/**
 * Converts an error to the form that clients get. Clients repeat a write for ever after an internal error, so only temporary
 * errors are reported in a way that makes them retry.
 */
export function toFailure(error: unknown): Failure {
  let databaseError = error;
  if (!(databaseError instanceof DatabaseError)) {
    console.error(error);
    const { errcode } = error as { errcode?: number };
    databaseError = TEMPORARY_ERRORS.has((errcode ?? 0) & 0xff)
      ? new DatabaseError('UNAVAILABLE', 'The database cannot be written at the moment.')
      : invalidArgument('The request cannot be understood.');
  }
  const { reason, message } = databaseError as DatabaseError;
  const [code, httpStatus] = ERROR_CODES[reason];
  return { reason, code, httpStatus, message };
}
