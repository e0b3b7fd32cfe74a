/** The path to a field inside a document: one name for each level. */
import { invalidArgument } from './errors.ts';
import type { EncodedFields, EncodedValue } from './values.ts';

export type FieldPath = string[];

const SIMPLE_NAME = /^[A-Za-z_][A-Za-z_0-9]*$/;

// The same limits as in the hosted database. Each level of a path takes time and memory.
const MAX_BYTES = 1500;
const MAX_LEVELS = 20;

/** Parses a path such as ``a.`odd-name`.b``. */
export function parseFieldPath(text: string): FieldPath {
  if (Buffer.byteLength(text) > MAX_BYTES)
    throw invalidArgument(`A field path may have ${MAX_BYTES} bytes at most.`);
  if (SIMPLE_NAME.test(text)) return [text];
  const path: string[] = [];
  const segment = /(?:`((?:[^`\\]|\\.)+)`|([^`.]+))(\.|$)/y;
  while (segment.lastIndex < text.length) {
    const match = segment.exec(text);
    if (!match) throw invalidArgument(`"${text}" isn't a field path.`);
    path.push(match[1]?.replace(/\\(.)/g, '$1') ?? match[2]!);
    if (match[3] === '.' && segment.lastIndex === text.length) break;
    if (path.length > MAX_LEVELS)
      throw invalidArgument(`A field path may have ${MAX_LEVELS} levels at most.`);
    if (match[3] === '') return path;
  }
  throw invalidArgument(`"${text}" isn't a field path.`);
}

/** Returns a path as text. Equal paths have the same text, so it can be used to compare them. */
export const formatFieldPath = (path: FieldPath) =>
  path
    .map((name) => (SIMPLE_NAME.test(name) ? name : `\`${name.replace(/[`\\]/g, '\\$&')}\``))
    .join('.');

export function valueAt(
  fields: EncodedFields,
  [name, ...rest]: FieldPath,
): EncodedValue | undefined {
  const value = name !== undefined && Object.hasOwn(fields, name) ? fields[name] : undefined;
  return rest.length ? valueAt(value?.mapValue?.fields ?? {}, rest) : value;
}

/**
 * Returns a copy of `fields` with some values changed, or removed if a change has no value. Makes all changes in one copy,
 * because copying a record with thousands of fields takes time.
 */
export function setValues(
  fields: EncodedFields,
  changes: [FieldPath, EncodedValue?][],
): EncodedFields {
  const changedFields = new Map(Object.entries(fields));
  for (const [name, fieldChanges] of Map.groupBy(changes, ([path]) => path[0]!)) {
    const wholeChange = fieldChanges.find(([path]) => path.length === 1);
    const storedMap = valueAt(fields, [name])?.mapValue;
    if (wholeChange?.[1]) changedFields.set(name, wholeChange[1]);
    else if (wholeChange) changedFields.delete(name);
    // Removing a field from a map that doesn't exist must not create an empty map.
    else if (storedMap ?? fieldChanges.some(([, value]) => value)) {
      const innerChanges = fieldChanges.map(([path, value]): [FieldPath, EncodedValue?] => [
        path.slice(1),
        value,
      ]);
      changedFields.set(name, {
        mapValue: { fields: setValues(storedMap?.fields ?? {}, innerChanges) },
      });
    }
  }
  return Object.fromEntries(changedFields);
}
