/** Somebody else has changed what belongs to the same thing: the two changes make no sense together. */
export class ChangedMeanwhileError extends Error {}

export interface MergeRules {
  /** Fields that only make sense together, such as a coupon's kind and its amount. */
  together?: string[][];
  /** Numbers that others count up and down meanwhile, such as a stock: what was typed over them counts as a difference. */
  counted?: string[];
  /** Records that are one value, such as a picture with its small copies. */
  whole?: string[];
  /** What tells the entries of a list apart, where it isn't their `id`. */
  keys?: string[];
}

type Fields = Record<string, unknown>;

/**
 * What to write of a record that was `before`, was made `mine` here, and that others have made `now` meanwhile. Lists and
 * records within it are merged entry by entry, so that nobody's change is lost.
 */
export function mergedChanges(
  before: object,
  mine: object,
  now: object,
  rules: MergeRules = {},
): Fields {
  const [was, wanted, stands] = [before, mine, now] as Fields[];
  const isMine = (field: string) => field in wanted && !isSame(was[field], wanted[field]);
  const isTheirs = (field: string) =>
    !isSame(was[field], stands[field]) && !isSame(wanted[field], stands[field]);
  if (rules.together?.some((fields) => fields.some(isMine) && fields.some(isTheirs))) {
    throw new ChangedMeanwhileError();
  }
  const merged = Object.keys(wanted)
    .filter(isMine)
    .map((field) => [field, merge(was[field], wanted[field], stands[field], rules, field)]);
  return Object.fromEntries(
    merged.filter(([field, value]) => !isSame(value, stands[field as string])),
  );
}

function merge(was: unknown, mine: unknown, now: unknown, rules: MergeRules, field = ''): unknown {
  if (isSame(was, mine)) return now;
  if (isSame(was, now)) return mine;
  if (Array.isArray(mine) && Array.isArray(now)) {
    return mergedList(Array.isArray(was) ? was : [], mine, now, rules);
  }
  if (isRecord(mine) && isRecord(now) && !rules.whole?.includes(field)) {
    const before = isRecord(was) ? was : {};
    const merged = { ...now, ...mergedChanges(before, mine, now, rules) };
    return Object.fromEntries(
      Object.entries(merged).filter(([name]) => name in mine || !(name in before)),
    );
  }
  if (
    rules.counted?.includes(field) &&
    [was, mine, now].every((value) => typeof value === 'number')
  ) {
    return Math.max(0, (now as number) + (mine as number) - (was as number));
  }
  return mine;
}

/** In the order of `mine`; what others have added stands at the end. */
function mergedList(was: unknown[], mine: unknown[], now: unknown[], rules: MergeRules): unknown[] {
  const find = (list: unknown[], entry: unknown) =>
    list.find((other) => keyOf(other, rules) === keyOf(entry, rules));
  const kept = mine.flatMap((entry) => {
    const [before, stands] = [find(was, entry), find(now, entry)];
    if (before === undefined)
      return [stands === undefined ? entry : merge({}, entry, stands, rules)];
    // Others have taken it off.
    return stands === undefined ? [] : [merge(before, entry, stands, rules)];
  });
  const added = now.filter(
    (entry) => find(was, entry) === undefined && find(mine, entry) === undefined,
  );
  return [...kept, ...added];
}

const keyOf = (entry: unknown, { keys = [] }: MergeRules): string => {
  const name = isRecord(entry) && ['id', ...keys].find((key) => entry[key] !== undefined);
  return textOf(name ? (entry as Fields)[name] : entry);
};

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The database hands back times as another kind, and fields in another order, than they were written. */
const textOf = (value: unknown): string => JSON.stringify(comparable(value)) ?? '';

function comparable(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(comparable);
  if (isRecord(value)) {
    const fields = Object.keys(value).filter((name) => value[name] !== undefined);
    return fields.toSorted().map((name) => [name, comparable(value[name])]);
  }
  return (value as { toDate?: () => Date } | undefined | null)?.toDate?.() ?? value;
}

export const isSame = (one: unknown, other: unknown): boolean => textOf(one) === textOf(other);

/** Deep enough that a form may write into the original. */
export function copyOf<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyOf) as T;
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, copyOf(item)])) as T;
}
