import { isPlainObject } from '../../../../common/plain-object.ts';
import type { Label } from '../language/label.service';

/** Somebody else has changed the same field, or one that conflicts with a change made here. */
export class ChangedMeanwhileError extends Error {
  /** The label names the message for the user. It says what has happened to the record, if the server has responded with that. */
  constructor(readonly messageLabel: Label = 'SHARED.changed_meanwhile') {
    super(messageLabel);
  }
}

export interface MergeRules {
  /** Fields that only make sense together, such as a coupon's kind and its amount. */
  linkedFields?: string[][];
  /** Numbers that others count up and down meanwhile, such as the stock. What the user typed is applied as a difference. */
  counterFields?: string[];
  /** Objects that are replaced as a whole, such as a picture with its small copies. */
  atomicFields?: string[];
  /** The fields that together identify an entry of a list if it has no `id`. */
  keyFields?: string[];
  /** Whether an entry of a list is `earlier` under a new name. Without this, renamed entries are found by their position. */
  isRenamed?: (entry: unknown, earlier: unknown) => boolean;
  /** Whether the user was told about the conflict and has saved again. Their values then replace those of others. */
  mayOverwrite?: boolean;
}

const createConflictError = () => new ChangedMeanwhileError('SHARED.replace_meanwhile');

type Fields = Record<string, unknown>;

/**
 * Returns the fields to write if a record was changed from `before` to `mine` here, and to `now` by others. Merges lists and
 * nested records entry by entry, so that nobody's change is lost. Throws a `ChangedMeanwhileError` if both changed the same.
 */
export function mergeChanges(
  before: object,
  mine: object,
  now: object,
  rules: MergeRules = {},
): Fields {
  const [oldFields, myFields, currentFields] = [before, mine, now] as [Fields, Fields, Fields];
  const isChanged = (field: string) =>
    field in myFields && !isDeepEqual(oldFields[field], myFields[field]);
  // Two things aren't a conflicting change by others: items sold meanwhile (`counterFields`), and a field that the stored record
  // lacks, because the form shows a default for it.
  const isTheirs = (field: string) =>
    currentFields[field] !== undefined &&
    ![oldFields, myFields].some((version) =>
      isDeepEqual(version[field], currentFields[field], rules.counterFields),
    );
  // If both have changed the same list, that isn't a conflict yet: its entries are merged one by one.
  const isClash = (myField: string, theirField: string) =>
    myField !== theirField || !Array.isArray(myFields[myField]);
  const hasConflict = (fields: string[]) =>
    fields
      .filter(isChanged)
      .some((myField) =>
        fields.some((theirField) => isTheirs(theirField) && isClash(myField, theirField)),
      );
  const conflictingFields = rules.linkedFields?.filter(hasConflict).flat() ?? [];
  if (conflictingFields.length > 0 && !rules.mayOverwrite) throw createConflictError();
  const mergedEntries = Object.keys(myFields)
    .filter((field) => isChanged(field) || conflictingFields.includes(field))
    .map((field) => [
      field,
      isChanged(field)
        ? merge(oldFields[field], myFields[field], currentFields[field], rules, field)
        : myFields[field],
    ]);
  return Object.fromEntries(
    mergedEntries.filter(([field, value]) => !isDeepEqual(value, currentFields[field as string])),
  );
}

function merge(
  oldValue: unknown,
  myValue: unknown,
  currentValue: unknown,
  rules: MergeRules,
  field = '',
): unknown {
  if (isDeepEqual(oldValue, myValue)) return currentValue;
  if (isDeepEqual(oldValue, currentValue)) return myValue;
  if (Array.isArray(myValue) && Array.isArray(currentValue)) {
    return mergeLists(Array.isArray(oldValue) ? oldValue : [], myValue, currentValue, rules);
  }
  if (
    isPlainObject(myValue) &&
    isPlainObject(currentValue) &&
    !rules.atomicFields?.includes(field)
  ) {
    const oldFields = isPlainObject(oldValue) ? oldValue : {};
    const mergedFields = {
      ...currentValue,
      ...mergeChanges(oldFields, myValue, currentValue, rules),
    };
    return Object.fromEntries(
      Object.entries(mergedFields).filter(([name]) => name in myValue || !(name in oldFields)),
    );
  }
  if (rules.counterFields?.includes(field)) return mergeCount(oldValue, myValue, currentValue);
  if (
    !rules.mayOverwrite &&
    isVisiblyDifferent(oldValue, currentValue) &&
    isVisiblyDifferent(myValue, currentValue)
  )
    throw createConflictError();
  return myValue;
}

/**
 * Whether the user would see a difference between the values. Ignores that forms keep some numbers as text and know fewer fields,
 * and that each save updates a time.
 */
function isVisiblyDifferent(otherValue: unknown, currentValue: unknown): boolean {
  if (isPlainObject(otherValue) && isPlainObject(currentValue))
    return Object.keys(otherValue).some((key) =>
      isVisiblyDifferent(otherValue[key], currentValue[key]),
    );
  const arePrimitives = [otherValue, currentValue].every((value) =>
    ['number', 'string'].includes(typeof value),
  );
  return arePrimitives && String(otherValue) !== String(currentValue);
}

/** Applies the difference between `oldValue` and `myValue` to `currentValue`. Some records store their numbers as text. */
function mergeCount(oldValue: unknown, myValue: unknown, currentValue: unknown): unknown {
  const isNumber = (value: unknown) =>
    typeof value === 'number' || (typeof value === 'string' && /^\d+$/.test(value));
  if (![oldValue, myValue, currentValue].every(isNumber)) return myValue;
  const number = Math.max(0, Number(currentValue) + Number(myValue) - Number(oldValue));
  return typeof myValue === 'string' ? String(number) : number;
}

/** One version of a list. It computes each entry's key only once, because a list can have thousands of pincodes. */
class ListVersion {
  private readonly byKey: Map<string, unknown>;

  constructor(
    readonly all: unknown[],
    private readonly rules: MergeRules,
  ) {
    // If two entries have the same key, the first one counts.
    this.byKey = new Map(all.toReversed().map((entry) => [entryKey(entry, rules), entry]));
  }

  find(entry: unknown): unknown {
    return this.byKey.get(entryKey(entry, this.rules));
  }

  /** Whether `later`, from a newer version of this list, is `entry` under a name that it got since this version. */
  private isRenamed(entry: unknown, later: unknown): boolean {
    const { isRenamed } = this.rules;
    // Lists can also contain texts, or null.
    if (!isPlainObject(entry) || !isPlainObject(later) || !isRenamed?.(later, entry)) return false;
    // If the renamed entry was in this version already, `entry` is another one, which has taken over its earlier name.
    const existingEntry = this.find(later);
    return existingEntry === undefined || !isRenamed(existingEntry, entry);
  }

  /** Returns the entry of another version with the same name, or the one that was renamed between the two versions. */
  private findIn(other: ListVersion, entry: unknown, isEarlier: boolean): unknown {
    const renamedEntry =
      this.rules.isRenamed &&
      other.all.find((one) =>
        isEarlier ? other.isRenamed(one, entry) : this.isRenamed(entry, one),
      );
    return renamedEntry ?? other.find(entry);
  }

  /**
   * Returns the same entry in another version of the list. `isEarlier` is whether that version is older than this one. A renamed
   * entry may only be found by its position.
   */
  counterpart(entry: unknown, other: ListVersion, isEarlier = false): unknown {
    const match = this.findIn(other, entry, isEarlier);
    if (match !== undefined || !hasKeyFields(entry, this.rules)) return match;
    const entryAtPosition = other.all[this.all.indexOf(entry)];
    return entryAtPosition === undefined || other.findIn(this, entryAtPosition, !isEarlier)
      ? undefined
      : entryAtPosition;
  }
}

/** Merges two changed versions of a list. Keeps the order of `mine`, and adds new entries of others at the end. */
function mergeLists(before: unknown[], mine: unknown[], now: unknown[], rules: MergeRules) {
  const oldVersion = new ListVersion(before, rules);
  const myVersion = new ListVersion(mine, rules);
  const currentVersion = new ListVersion(now, rules);
  const matchedEntries = new Set<unknown>();
  const mergedEntries = mine.flatMap((entry) => {
    const oldEntry = myVersion.counterpart(entry, oldVersion, true);
    const currentEntry =
      oldEntry === undefined
        ? currentVersion.find(entry)
        : oldVersion.counterpart(oldEntry, currentVersion);
    matchedEntries.add(currentEntry);
    if (oldEntry === undefined)
      return [currentEntry === undefined ? entry : merge({}, entry, currentEntry, rules)];
    if (currentEntry !== undefined) return [merge(oldEntry, entry, currentEntry, rules)];
    // Others have removed this entry. That is a conflict if it was changed here.
    if (isDeepEqual(oldEntry, entry)) return [];
    if (!rules.mayOverwrite) throw createConflictError();
    return [entry];
  });
  const addedEntries = now.filter(
    (entry) => !matchedEntries.has(entry) && oldVersion.find(entry) === undefined,
  );
  return [...mergedEntries, ...addedEntries];
}

const hasKeyFields = (entry: unknown, { keyFields = [] }: MergeRules): boolean =>
  isPlainObject(entry) &&
  entry['id'] === undefined &&
  keyFields.some((key) => entry[key] !== undefined);

const entryKey = (entry: unknown, { keyFields = [] }: MergeRules): string => {
  if (!isPlainObject(entry)) return toComparableText(entry);
  const keys = entry['id'] === undefined ? keyFields.filter((key) => key in entry) : ['id'];
  return toComparableText(keys.length > 0 ? keys.map((name) => entry[name]) : entry);
};

/**
 * Returns a text to compare values by. The database returns times as another type, and fields in another order, than they were
 * written.
 */
const toComparableText = (value: unknown, ignoredFields: string[] = []): string =>
  JSON.stringify(toComparable(value, ignoredFields)) ?? '';

function toComparable(value: unknown, ignoredFields: string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => toComparable(entry, ignoredFields));
  if (isPlainObject(value)) {
    const fields = Object.keys(value).filter(
      (name) => value[name] !== undefined && !ignoredFields.includes(name),
    );
    return fields.toSorted().map((name) => [name, toComparable(value[name], ignoredFields)]);
  }
  return (value as { toDate?: () => Date } | undefined | null)?.toDate?.() ?? value;
}

/** Ignores the fields named in `ignoredFields`, also those of nested records. */
export const isDeepEqual = (one: unknown, other: unknown, ignoredFields?: string[]): boolean =>
  toComparableText(one, ignoredFields) === toComparableText(other, ignoredFields);

/** Copies lists and plain objects at every level, so that a form can change the copy. */
export function deepCopy<T>(value: T): T {
  if (Array.isArray(value)) return value.map(deepCopy) as T;
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, deepCopy(item)]),
  ) as T;
}
