// The operators and methods of the access rules. Invalid operations throw, and a rule that throws allows nothing.
import { formatFieldPath, parseFieldPath } from './field-path.ts';
import { comparisonKey } from './keys.ts';
import { encodeValue } from './values.ts';

export class RuleError extends Error {}

/** A condition of a query. All documents that the query finds meet it. */
export interface QueryCondition {
  field: string;
  op: string;
  value: unknown;
}

/**
 * Stands for the data of any document that a query could find. Only fields that the query's conditions determine can be used; all
 * others throw. So the rules allow a query only if they would allow reading every document that it could find.
 */
export class UnknownData {
  private readonly conditions: QueryCondition[];
  private readonly path: string[];
  constructor(conditions: QueryCondition[], path: string[] = []) {
    this.conditions = conditions;
    this.path = path;
  }

  getMember(name: string): unknown {
    const path = [...this.path, name];
    const equalConditions = this.find(path, '==');
    return equalConditions.length
      ? equalConditions[0]!.value
      : new UnknownData(this.conditions, path);
  }

  /** Returns true or throws: a query never proves that an array doesn't contain a value. */
  has(value: unknown): true {
    if (
      this.find(this.path, 'array-contains').some((condition) => isSame(condition.value, value))
    ) {
      return true;
    }
    throw new RuleError('unknown');
  }

  private find(path: string[], op: string): QueryCondition[] {
    const field = formatFieldPath(path);
    return this.conditions.filter(
      (condition) =>
        condition.op === op && formatFieldPath(parseFieldPath(condition.field)) === field,
    );
  }
}

class MapDiff {
  readonly keys: string[];
  constructor(keys: string[]) {
    this.keys = keys;
  }
}

type PlainObject = Record<string, unknown>;

const isMap = (value: unknown): value is PlainObject =>
  typeof value === 'object' &&
  value !== null &&
  [Object.prototype, null].includes(Object.getPrototypeOf(value));

const fail = (message: string): never => {
  throw new RuleError(message);
};

/** Returns the same text for equal values. Throws if a value is unknown. */
const keyFor = (value: unknown) => comparisonKey(encodeValue(value));

export function isSame(a: unknown, b: unknown): boolean {
  if (a instanceof UnknownData || b instanceof UnknownData) return fail('unknown');
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, i) => isSame(item, b[i]));
  }
  if (isMap(a) && isMap(b)) {
    const names = Object.keys(a);
    return (
      names.length === Object.keys(b).length &&
      names.every((name) => Object.hasOwn(b, name) && isSame(a[name], b[name]))
    );
  }
  // Dates, geographic points and other objects.
  return typeof a === 'object' && typeof b === 'object' && keyFor(a) === keyFor(b);
}

export const expectBoolean = (value: unknown): boolean =>
  typeof value === 'boolean' ? value : fail('not a truth value');

export const multiply = (a: unknown, b: unknown): number =>
  typeof a === 'number' && typeof b === 'number' ? a * b : fail('not a number');

/** Returns a negative number if `a` sorts before `b`. */
export function compare(a: unknown, b: unknown): number {
  const areComparable =
    (typeof a === 'number' && typeof b === 'number') ||
    (typeof a === 'string' && typeof b === 'string');
  if (!areComparable) return fail('not comparable');
  return a < b ? -1 : a > b ? 1 : a === b ? 0 : NaN;
}

export function isIn(value: unknown, container: unknown): boolean {
  if (container instanceof UnknownData) return container.has(value);
  if (Array.isArray(container)) return container.some((item) => isSame(item, value));
  if (isMap(container) && typeof value === 'string') return Object.hasOwn(container, value);
  return fail('nothing to look in');
}

const TYPE_CHECKS: Record<string, (value: unknown) => boolean> = {
  bool: (value) => typeof value === 'boolean',
  list: Array.isArray,
  map: isMap,
  number: (value) => typeof value === 'number',
  string: (value) => typeof value === 'string',
  timestamp: (value) => value instanceof Date,
};

export const isTypeName = (name: string): boolean => Object.hasOwn(TYPE_CHECKS, name);

export function isOfType(value: unknown, kind: unknown): boolean {
  if (value instanceof UnknownData) return fail('unknown');
  return (TYPE_CHECKS[String(kind)] ?? fail('an unknown kind'))(value);
}

export function readMember(value: unknown, name: unknown): unknown {
  if (value instanceof UnknownData && typeof name === 'string') return value.getMember(name);
  if (Array.isArray(value) && typeof name === 'number' && name in value) return value[name];
  if (isMap(value) && typeof name === 'string' && Object.hasOwn(value, name)) return value[name];
  return fail(`no ${String(name)}`);
}

const expectArray = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : fail('not a list');
const keySetOf = (values: unknown) => new Set(expectArray(values).map(keyFor));

const mapMethods: Record<string, (map: PlainObject, ...args: unknown[]) => unknown> = {
  get: (map, name, defaultValue) =>
    Object.hasOwn(map, String(name)) ? map[String(name)] : defaultValue,
  keys: (map) => Object.keys(map),
  values: (map) => Object.values(map),
  size: (map) => Object.keys(map).length,
  diff: (map, other) => {
    if (!isMap(other)) return fail('not a map');
    const names = [...new Set([...Object.keys(map), ...Object.keys(other)])];
    const isKept = (name: string) =>
      Object.hasOwn(map, name) && Object.hasOwn(other, name) && isSame(map[name], other[name]);
    return new MapDiff(names.filter((name) => !isKept(name)));
  },
};

const listMethods: Record<string, (items: unknown[], ...args: unknown[]) => unknown> = {
  size: (items) => items.length,
  join: (items, separator) =>
    items
      .map((item) =>
        typeof item === 'object' && item !== null ? fail('not a text') : String(item),
      )
      .join(String(separator)),
  concat: (items, otherItems) => [...items, ...expectArray(otherItems)],
  removeAll: (items, unwantedItems) => {
    const unwantedKeys = keySetOf(unwantedItems);
    return items.filter((item) => !unwantedKeys.has(keyFor(item)));
  },
  hasOnly: (items, allowedItems) => {
    const allowedKeys = keySetOf(allowedItems);
    return items.every((item) => allowedKeys.has(keyFor(item)));
  },
  hasAll: (items, wantedItems) => {
    const itemKeys = keySetOf(items);
    return expectArray(wantedItems).every((item) => itemKeys.has(keyFor(item)));
  },
  hasAny: (items, wantedItems) => {
    const wantedKeys = keySetOf(wantedItems);
    return items.some((item) => wantedKeys.has(keyFor(item)));
  },
};

const textMethods: Record<string, (text: string, ...args: unknown[]) => unknown> = {
  size: (text) => text.length,
  matches: (text, pattern) => new RegExp(`^(?:${String(pattern)})$`).test(text),
};

export function callMethod(value: unknown, name: string, args: unknown[]): unknown {
  if (value instanceof MapDiff && name === 'affectedKeys') return value.keys;
  if (value instanceof UnknownData && name === 'get') {
    const member = value.getMember(String(args[0]));
    return member instanceof UnknownData ? fail('unknown') : member;
  }
  const method = methodsOf(value)[name] ?? fail(`no ${name}`);
  return method(value as never, ...args);
}

function methodsOf(value: unknown): Record<string, (value: never, ...args: unknown[]) => unknown> {
  if (Array.isArray(value)) return listMethods;
  if (isMap(value)) return mapMethods;
  return typeof value === 'string' ? textMethods : {};
}
