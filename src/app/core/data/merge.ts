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
  const [was, wanted, stands] = [before, mine, now] as [Fields, Fields, Fields];
  const isChanged = (field: string) => field in wanted && !isDeepEqual(was[field], wanted[field]);
  // Two things aren't a conflicting change by others: items sold meanwhile (`counterFields`), and a field that the stored record
  // lacks, because the form shows a default for it.
  const isTheirs = (field: string) =>
    stands[field] !== undefined &&
    ![was, wanted].some((known) => isDeepEqual(known[field], stands[field], rules.counterFields));
  // If both have changed the same list, that isn't a conflict yet: its entries are merged one by one.
  const isClash = (one: string, other: string) => one !== other || !Array.isArray(wanted[one]);
  const isMixed = (fields: string[]) =>
    fields
      .filter(isChanged)
      .some((one) => fields.some((other) => isTheirs(other) && isClash(one, other)));
  const mixed = rules.linkedFields?.filter(isMixed).flat() ?? [];
  if (mixed.length > 0 && !rules.mayOverwrite) throw createConflictError();
  const merged = Object.keys(wanted)
    .filter((field) => isChanged(field) || mixed.includes(field))
    .map((field) => [
      field,
      isChanged(field)
        ? merge(was[field], wanted[field], stands[field], rules, field)
        : wanted[field],
    ]);
  return Object.fromEntries(
    merged.filter(([field, value]) => !isDeepEqual(value, stands[field as string])),
  );
}

function merge(was: unknown, mine: unknown, now: unknown, rules: MergeRules, field = ''): unknown {
  if (isDeepEqual(was, mine)) return now;
  if (isDeepEqual(was, now)) return mine;
  if (Array.isArray(mine) && Array.isArray(now)) {
    return mergeLists(Array.isArray(was) ? was : [], mine, now, rules);
  }
  if (isPlainObject(mine) && isPlainObject(now) && !rules.atomicFields?.includes(field)) {
    const before = isPlainObject(was) ? was : {};
    const merged = { ...now, ...mergeChanges(before, mine, now, rules) };
    return Object.fromEntries(
      Object.entries(merged).filter(([name]) => name in mine || !(name in before)),
    );
  }
  if (rules.counterFields?.includes(field)) return mergeCount(was, mine, now);
  if (!rules.mayOverwrite && isVisiblyDifferent(was, now) && isVisiblyDifferent(mine, now))
    throw createConflictError();
  return mine;
}

/**
 * Whether the user would see a difference between the values. Ignores that forms keep some numbers as text and know fewer fields,
 * and that each save updates a time.
 */
function isVisiblyDifferent(one: unknown, now: unknown): boolean {
  if (isPlainObject(one) && isPlainObject(now))
    return Object.keys(one).some((key) => isVisiblyDifferent(one[key], now[key]));
  const areTyped = [one, now].every((value) => ['number', 'string'].includes(typeof value));
  return areTyped && String(one) !== String(now);
}

/** Applies the difference between `was` and `mine` to `now`. Some records store their numbers as text. */
function mergeCount(was: unknown, mine: unknown, now: unknown): unknown {
  const isNumber = (value: unknown) =>
    typeof value === 'number' || (typeof value === 'string' && /^\d+$/.test(value));
  if (![was, mine, now].every(isNumber)) return mine;
  const number = Math.max(0, Number(now) + Number(mine) - Number(was));
  return typeof mine === 'string' ? String(number) : number;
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
    const known = this.find(later);
    return known === undefined || !isRenamed(known, entry);
  }

  /** Returns the entry of another version with the same name, or the one that was renamed between the two versions. */
  private findIn(other: ListVersion, entry: unknown, isEarlier: boolean): unknown {
    const renamed =
      this.rules.isRenamed &&
      other.all.find((one) =>
        isEarlier ? other.isRenamed(one, entry) : this.isRenamed(entry, one),
      );
    return renamed ?? other.find(entry);
  }

  /**
   * Returns the same entry in another version of the list. `isEarlier` is whether that version is older than this one. A renamed
   * entry may only be found by its position.
   */
  counterpart(entry: unknown, other: ListVersion, isEarlier = false): unknown {
    const found = this.findIn(other, entry, isEarlier);
    if (found !== undefined || !hasKeyFields(entry, this.rules)) return found;
    const inPlace = other.all[this.all.indexOf(entry)];
    return inPlace === undefined || other.findIn(this, inPlace, !isEarlier) ? undefined : inPlace;
  }
}

/** Merges two changed versions of a list. Keeps the order of `mine`, and adds new entries of others at the end. */
function mergeLists(before: unknown[], mine: unknown[], now: unknown[], rules: MergeRules) {
  const was = new ListVersion(before, rules);
  const wanted = new ListVersion(mine, rules);
  const stand = new ListVersion(now, rules);
  const known = new Set<unknown>();
  const kept = mine.flatMap((entry) => {
    const old = wanted.counterpart(entry, was, true);
    const stands = old === undefined ? stand.find(entry) : was.counterpart(old, stand);
    known.add(stands);
    if (old === undefined) return [stands === undefined ? entry : merge({}, entry, stands, rules)];
    if (stands !== undefined) return [merge(old, entry, stands, rules)];
    // Others have removed this entry. That is a conflict if it was changed here.
    if (isDeepEqual(old, entry)) return [];
    if (!rules.mayOverwrite) throw createConflictError();
    return [entry];
  });
  const added = now.filter((entry) => !known.has(entry) && was.find(entry) === undefined);
  return [...kept, ...added];
}

const hasKeyFields = (entry: unknown, { keyFields = [] }: MergeRules): boolean =>
  isPlainObject(entry) &&
  entry['id'] === undefined &&
  keyFields.some((key) => entry[key] !== undefined);

const entryKey = (entry: unknown, { keyFields = [] }: MergeRules): string => {
  if (!isPlainObject(entry)) return toComparableText(entry);
  const names = entry['id'] === undefined ? keyFields.filter((key) => key in entry) : ['id'];
  return toComparableText(names.length > 0 ? names.map((name) => entry[name]) : entry);
};

/**
 * Returns a text to compare values by. The database returns times as another type, and fields in another order, than they were
 * written.
 */
const toComparableText = (value: unknown, without: string[] = []): string =>
  JSON.stringify(toComparable(value, without)) ?? '';

function toComparable(value: unknown, without: string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => toComparable(entry, without));
  if (isPlainObject(value)) {
    const fields = Object.keys(value).filter(
      (name) => value[name] !== undefined && !without.includes(name),
    );
    return fields.toSorted().map((name) => [name, toComparable(value[name], without)]);
  }
  return (value as { toDate?: () => Date } | undefined | null)?.toDate?.() ?? value;
}

/** Ignores the fields named in `without`, also those of nested records. */
export const isDeepEqual = (one: unknown, other: unknown, without?: string[]): boolean =>
  toComparableText(one, without) === toComparableText(other, without);

/** Copies lists and plain objects at every level, so that a form can change the copy. */
export function deepCopy<T>(value: T): T {
  if (Array.isArray(value)) return value.map(deepCopy) as T;
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, deepCopy(item)]),
  ) as T;
}
