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

export function parseQuery(parent: string, sent: SentQuery): Query {
  const { collectionId, allDescendants } = sent.from?.[0] ?? {};
  if (!collectionId) throw invalidArgument('The query names no collection.');
  if (allDescendants) {
    throw new DatabaseError('PERMISSION_DENIED', 'No rule is for all collections of one name.');
  }
  const below = parseReference(parent);
  const collection = below ? `${below}/${collectionId}` : collectionId;
  checkPath(collection, 'collection');
  const either = sent.where ? expandFilter(filterFrom(sent.where)) : [[]];
  const order = (sent.orderBy ?? []).map(({ field, direction }) => ({
    field: fieldFrom(field.fieldPath),
    descending: direction === 'DESCENDING',
  }));
  return {
    collection,
    alternatives: either,
    order: completeSortOrder(order, either),
    start: cursorFrom(sent.startAt),
    end: cursorFrom(sent.endAt),
    limit: parseLimit(typeof sent.limit === 'object' ? sent.limit.value : sent.limit),
  };
}

function parseLimit(value?: number): number | undefined {
  if (value === undefined || (Number.isSafeInteger(value) && value >= 0)) return value;
  throw invalidArgument(`"${value}" isn't a number of documents.`);
}

const cursorFrom = (sent?: { values?: EncodedValue[]; before?: boolean }): Cursor | undefined =>
  sent && { values: sent.values ?? [], before: sent.before ?? false };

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
  const unary = unaryFilter && UNARY_FILTERS[unaryFilter.op];
  if (!unary) throw invalidArgument('The query has an unknown filter.');
  return { field: fieldFrom(unaryFilter.field.fieldPath), ...unary };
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

export function expectBatchWithinLimit<T>(sent: T[]): T[] {
  if (sent.length > MAX_DOCUMENTS)
    throw invalidArgument(`A request may be for ${MAX_DOCUMENTS} documents at most.`);
  return sent;
}

export const parseWrites = (sent: SentWrite[] = []): Write[] =>
  expectBatchWithinLimit(sent).map(writeFrom);

function writeFrom(sent: SentWrite): Write {
  const { exists, updateTime } = sent.currentDocument ?? {};
  const expect = {
    exists,
    updated: updateTime === undefined ? undefined : parseTimestamp(updateTime),
  };
  if (sent.update) {
    return {
      kind: 'set',
      path: parseReference(sent.update.name),
      expect,
      fields: sent.update.fields ?? {},
      mask: sent.updateMask && (sent.updateMask.fieldPaths ?? []).map(parseFieldPath),
      transforms: sent.updateTransforms?.map(transformFrom),
    };
  }
  if (sent.delete) return { kind: 'delete', path: parseReference(sent.delete), expect };
  if (sent.verify) return { kind: 'verify', path: parseReference(sent.verify), expect };
  throw invalidArgument('This kind of write is unknown.');
}

function transformFrom(sent: SentTransform): Transform {
  const field = parseFieldPath(sent.fieldPath);
  if (sent.setToServerValue === 'REQUEST_TIME') return { field, to: 'serverTime' };
  const { increment, appendMissingElements, removeAllFromArray } = sent;
  if (increment) return { field, to: 'increment', by: increment };
  if (appendMissingElements) return { field, to: 'union', by: appendMissingElements.values ?? [] };
  if (removeAllFromArray) return { field, to: 'difference', by: removeAllFromArray.values ?? [] };
  throw invalidArgument(`"${sent.fieldPath}" is changed in an unknown way.`);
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
  let known = error;
  if (!(known instanceof DatabaseError)) {
    console.error(error);
    const { errcode } = error as { errcode?: number };
    known = TEMPORARY_ERRORS.has((errcode ?? 0) & 0xff)
      ? new DatabaseError('UNAVAILABLE', 'The database cannot be written at the moment.')
      : invalidArgument('The request cannot be understood.');
  }
  const { reason, message } = known as DatabaseError;
  const [code, httpStatus] = ERROR_CODES[reason];
  return { reason, code, httpStatus, message };
}
