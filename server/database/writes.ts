// Calculates what one write changes in a document's fields.
import { DatabaseError, invalidArgument } from './errors.ts';
import { type FieldPath, formatFieldPath, setValues, valueAt } from './field-path.ts';
import { comparisonKey } from './keys.ts';
import { type EncodedFields, type EncodedValue, NULL } from './values.ts';

/** A change whose result depends on the stored value or on the server's time. */
export type Transform = { field: FieldPath } & (
  | { to: 'serverTime' }
  | { to: 'increment'; by: EncodedValue }
  | { to: 'union' | 'difference'; by: EncodedValue[] }
);

export type Write = {
  path: string;
  /** The write fails if the stored document doesn't meet these conditions. */
  expect?: { exists?: boolean; updated?: number };
} & (
  | {
      kind: 'set';
      fields: EncodedFields;
      /** Only these fields change, or are removed if `fields` lacks them. Without a mask, `fields` replaces the document. */
      mask?: FieldPath[];
      transforms?: Transform[];
    }
  | { kind: 'delete' }
  /** Changes nothing, but fails if the document doesn't meet `expect`. */
  | { kind: 'verify' }
);

export function checkPrecondition(
  { path, expect = {} }: Write,
  storedDocument?: { updated: number },
): void {
  if (expect.exists === true && !storedDocument) {
    throw new DatabaseError('NOT_FOUND', `No document to update: ${path}`);
  }
  if (expect.exists === false && storedDocument) {
    throw new DatabaseError('ALREADY_EXISTS', `Document already exists: ${path}`);
  }
  if (expect.updated !== undefined && expect.updated !== storedDocument?.updated) {
    throw new DatabaseError('FAILED_PRECONDITION', `The document has changed: ${path}`);
  }
}

/** Returns the fields after the write, and the result of each transform. */
export function applyWrite(
  write: Write & { kind: 'set' },
  storedFields: EncodedFields | undefined,
  now: string,
): { fields: EncodedFields; results: EncodedValue[] } {
  const { mask, transforms = [] } = write;
  const writtenFields = mask
    ? setValues(
        storedFields ?? {},
        mask.map((path) => [path, valueAt(write.fields, path)]),
      )
    : write.fields;
  const transformResults = transforms.map((transform): [FieldPath, EncodedValue] => [
    transform.field,
    applyTransform(transform, valueAt(writtenFields, transform.field), now),
  ]);
  return {
    fields: setValues(writtenFields, transformResults),
    results: transformResults.map(([, value]) => (value.arrayValue ? NULL : value)),
  };
}

function applyTransform(
  transform: Transform,
  oldValue: EncodedValue | undefined,
  now: string,
): EncodedValue {
  switch (transform.to) {
    case 'serverTime':
      return { timestampValue: now };
    case 'increment':
      return isNumber(oldValue) ? sum(oldValue, transform.by) : expectNumericChange(transform);
    case 'union': {
      const values = [...(oldValue?.arrayValue?.values ?? [])];
      const knownKeys = new Set(values.map(comparisonKey));
      for (const value of transform.by) {
        const key = comparisonKey(value);
        if (!knownKeys.has(key)) values.push(value);
        knownKeys.add(key);
      }
      return { arrayValue: { values } };
    }
    case 'difference': {
      const removedKeys = new Set(transform.by.map(comparisonKey));
      const values = (oldValue?.arrayValue?.values ?? []).filter(
        (value) => !removedKeys.has(comparisonKey(value)),
      );
      return { arrayValue: { values } };
    }
  }
}

const isNumber = (value?: EncodedValue): value is EncodedValue =>
  value?.integerValue !== undefined || value?.doubleValue !== undefined;

function expectNumericChange({ by, field }: { by: EncodedValue; field: FieldPath }): EncodedValue {
  if (!isNumber(by))
    throw invalidArgument(`${formatFieldPath(field)} can only be changed by a number.`);
  return by;
}

/** Adds two numbers. The sum of two integers is an integer, unless it is too large to be exact. */
function sum(a: EncodedValue, b: EncodedValue): EncodedValue {
  const total = Number(a.integerValue ?? a.doubleValue) + Number(b.integerValue ?? b.doubleValue);
  const areIntegers = a.integerValue !== undefined && b.integerValue !== undefined;
  if (areIntegers && Number.isSafeInteger(total)) return { integerValue: String(total) };
  return { doubleValue: Number.isFinite(total) ? total : String(total) };
}
