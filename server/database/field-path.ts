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
    const found = segment.exec(text);
    if (!found) throw invalidArgument(`"${text}" isn't a field path.`);
    path.push(found[1]?.replace(/\\(.)/g, '$1') ?? found[2]!);
    if (found[3] === '.' && segment.lastIndex === text.length) break;
    if (path.length > MAX_LEVELS)
      throw invalidArgument(`A field path may have ${MAX_LEVELS} levels at most.`);
    if (found[3] === '') return path;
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
  const changed = new Map(Object.entries(fields));
  for (const [name, parts] of Map.groupBy(changes, ([path]) => path[0]!)) {
    const whole = parts.find(([path]) => path.length === 1);
    const inner = valueAt(fields, [name])?.mapValue;
    if (whole?.[1]) changed.set(name, whole[1]);
    else if (whole) changed.delete(name);
    // Removing a field from a map that doesn't exist must not create an empty map.
    else if (inner ?? parts.some(([, value]) => value)) {
      const inside = parts.map(([path, value]): [FieldPath, EncodedValue?] => [
        path.slice(1),
        value,
      ]);
      changed.set(name, { mapValue: { fields: setValues(inner?.fields ?? {}, inside) } });
    }
  }
  return Object.fromEntries(changed);
}
