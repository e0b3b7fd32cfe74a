// Fields are stored in the form in which clients send them, so that no detail gets lost. This file converts them to plain values
// and back.
import { type Fields, GeoPoint } from '../db.ts';
import { invalidArgument } from './errors.ts';

/** A value as clients send it and as it is stored. Exactly one of these properties is set. */
export interface EncodedValue {
  nullValue?: null | 'NULL_VALUE';
  booleanValue?: boolean;
  integerValue?: string | number;
  doubleValue?: number | string;
  timestampValue?: string;
  stringValue?: string;
  bytesValue?: string;
  referenceValue?: string;
  geoPointValue?: { latitude?: number; longitude?: number };
  arrayValue?: { values?: EncodedValue[] };
  mapValue?: { fields?: EncodedFields };
}
export type EncodedFields = Record<string, EncodedValue>;

/** A field's value that refers to another document. */
export class Reference {
  readonly path: string;
  constructor(path: string) {
    this.path = path;
  }
}

export const NULL: EncodedValue = { nullValue: 'NULL_VALUE' };

/** The part of a reference before the document's path. The project's name in it only matters in the hosted database. */
const REFERENCE_PREFIX = 'projects/corner-shop/databases/(default)/documents/';
export const parseReference = (name: string) =>
  name.replace(/^projects\/[^/]+\/databases\/[^/]+\/documents\/?/, '');

export function decodeFields(fields: EncodedFields): Fields {
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [name, decodeValue(value)]),
  );
}

export function decodeValue(value: EncodedValue): unknown {
  if (value.stringValue !== undefined) return value.stringValue;
  if (value.integerValue !== undefined) return Number(value.integerValue);
  if (value.doubleValue !== undefined) return Number(value.doubleValue);
  if (value.booleanValue !== undefined) return value.booleanValue;
  if (value.mapValue) return decodeFields(value.mapValue.fields ?? {});
  if (value.arrayValue) return (value.arrayValue.values ?? []).map(decodeValue);
  if (value.timestampValue !== undefined) return new Date(value.timestampValue);
  if (value.geoPointValue) {
    return new GeoPoint(value.geoPointValue.latitude ?? 0, value.geoPointValue.longitude ?? 0);
  }
  if (value.referenceValue !== undefined)
    return new Reference(parseReference(value.referenceValue));
  if (value.bytesValue !== undefined)
    return new Uint8Array(Buffer.from(value.bytesValue, 'base64'));
  return null;
}

/** Converts plain values to stored ones. Leaves out fields that are undefined. */
export function encodeFields(data: Fields): EncodedFields {
  return Object.fromEntries(
    Object.entries(data)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, encodeValue(value)]),
  );
}

export function encodeValue(value: unknown): EncodedValue {
  switch (typeof value) {
    case 'string':
      return { stringValue: value };
    case 'boolean':
      return { booleanValue: value };
    case 'number':
      return Number.isSafeInteger(value) && !Object.is(value, -0)
        ? { integerValue: String(value) }
        : { doubleValue: Number.isFinite(value) && value !== 0 ? value : doubleText(value) };
    case 'object':
      return encodeObject(value);
    default:
      throw invalidArgument(`A ${typeof value} cannot be stored.`);
  }
}

/** Returns -0, NaN and infinite numbers as text, because JSON has no numbers for them. */
const doubleText = (value: number) => (Object.is(value, -0) ? '-0' : String(value));

function encodeObject(value: object | null): EncodedValue {
  if (value === null) return NULL;
  if (Array.isArray(value)) return { arrayValue: { values: value.map(encodeValue) } };
  if (value instanceof Date) {
    if (Number.isNaN(value.getTime())) throw invalidArgument('An invalid date cannot be stored.');
    return { timestampValue: value.toISOString() };
  }
  if (value instanceof GeoPoint) {
    return { geoPointValue: { latitude: value.latitude, longitude: value.longitude } };
  }
  if (value instanceof Reference) return { referenceValue: REFERENCE_PREFIX + value.path };
  if (value instanceof Uint8Array) return { bytesValue: Buffer.from(value).toString('base64') };
  const prototype: unknown = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null) {
    throw invalidArgument(`A ${value.constructor.name} cannot be stored.`);
  }
  return { mapValue: { fields: encodeFields(value as Fields) } };
}
