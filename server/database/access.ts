// Decides who may read and write what, by the rules in `firestore.rules` and `storage.rules`, as the hosted services do.
import type { Fields, Operator } from '../db.ts';
import { type PathSegment, type RulesBlock, type Scope, parseRules } from './rules-parser.ts';
import { RuleError, UnknownData } from './rules-values.ts';

/** The user who sends a request; null for a guest. `owner` marks the owner of the machine, who may do everything. */
export type Requester = { uid: string; token: Record<string, unknown>; owner?: boolean } | null;

export interface Verdict {
  allowed: boolean;
  /** The lines of the access rules that decided, or another reason. Used for the log. */
  reason: string;
}

export interface ListQuery {
  /** The filter as a list of alternatives, each a list of conditions that must all hold. Without a filter: `[[]]`. */
  alternatives: { field: string; op: Operator; value: unknown }[][];
  limit?: number;
}

type RequestKind = 'get' | 'list' | 'create' | 'update' | 'delete';
type DocumentReader = (path: string) => Fields | undefined;

/** Stands for the id of any document, as the last part of a query's path. */
const ANY_ID = Symbol('any document');
type Path = (string | typeof ANY_ID)[];

/** Returns every way to match `steps` with the beginning of `path`: the rest of the path, and the values of the placeholders. */
function matchPath(steps: PathSegment[], path: Path): { left: Path; names: Fields }[] {
  const [step, ...others] = steps;
  if (!step) return [{ left: path, names: {} }];
  if ('literal' in step) return path[0] === step.literal ? matchPath(others, path.slice(1)) : [];
  const named = (length: number) => {
    const taken = path.slice(0, length);
    const value = taken.includes(ANY_ID) ? new UnknownData([]) : taken.join('/');
    return matchPath(others, path.slice(length)).map(({ left, names }) => ({
      left,
      names: { [step.name]: value, ...names },
    }));
  };
  if (!step.rest) return path.length ? named(1) : [];
  return Array.from({ length: path.length + 1 }, (_, length) => length).flatMap(named);
}

class Rules {
  private readonly root: RulesBlock;
  private readonly read: DocumentReader;
  private readonly maxReads: number;
  constructor(source: string, read: DocumentReader, maxReads = Infinity) {
    this.root = parseRules(source);
    this.read = read;
    this.maxReads = maxReads;
  }

  decide(
    who: Requester,
    kind: RequestKind,
    path: Path,
    request: Fields,
    resource: unknown,
  ): Verdict {
    if (who?.owner) return { allowed: true, reason: 'owner' };
    const auth = who && { uid: who.uid, token: who.token };
    const known = new Map<string, Fields | undefined>();
    const find = (document: string) => {
      if (!known.has(document)) known.set(document, this.read(document));
      return known.get(document);
    };
    const exists = (document: string) => find(document) !== undefined;
    const read = (document: string) => {
      const data = find(document);
      if (!data) throw new RuleError(`no document ${document}`);
      return { data };
    };
    const names = { request: { ...request, auth }, resource };
    const refused: number[] = [];
    const line = this.findAllowingLine(
      this.root,
      kind,
      path,
      { names, own: {}, exists, read },
      refused,
    );
    if (known.size > this.maxReads)
      return { allowed: false, reason: `they look into ${[...known.keys()].join(', ')}` };
    if (line) return { allowed: true, reason: `line ${line}` };
    return {
      allowed: false,
      reason: refused.length ? `line ${refused.join(', ')}` : 'no line allows this',
    };
  }

  /** Returns the line of the first rule that allows the request. Adds the lines of the rules that refused it to `refused`. */
  private findAllowingLine(
    block: RulesBlock,
    kind: RequestKind,
    path: Path,
    scope: Scope,
    refused: number[],
  ): number | undefined {
    for (const { left, names } of matchPath(block.path, path)) {
      const inside = { ...scope, names: { ...scope.names, ...names } };
      if (!left.length) {
        for (const { kinds, condition, line } of block.allows) {
          if (!kinds.includes(kind)) continue;
          if (holds(condition, inside)) return line;
          refused.push(line);
        }
      }
      for (const inner of block.blocks) {
        const line = this.findAllowingLine(inner, kind, left, inside, refused);
        if (line) return line;
      }
    }
    return undefined;
  }
}

/** Whether a rule's condition is true. If it throws, for instance because a field is missing, the rule allows nothing. */
function holds(condition: (scope: Scope) => unknown, scope: Scope): boolean {
  try {
    return condition(scope) === true;
  } catch {
    return false;
  }
}

/** The access rules of documents. `read` returns a document as it was before the write that is checked. */
export class AccessRules {
  private readonly rules: Rules;
  constructor(source: string, read: DocumentReader) {
    this.rules = new Rules(source, read);
  }

  get(who: Requester, path: string, stored?: Fields): Verdict {
    return this.rules.decide(who, 'get', toDatabasePath(path), {}, toResource(stored));
  }

  /** Checks a query without reading documents: it is allowed only if every document that it could find may be read. */
  list(who: Requester, collectionPath: string, { alternatives, limit }: ListQuery): Verdict {
    const path: Path = [...toDatabasePath(collectionPath), ANY_ID];
    let verdict: Verdict = { allowed: true, reason: 'finds nothing' };
    for (const conditions of alternatives.flatMap(expandInConditions)) {
      const resource = { data: new UnknownData(conditions) };
      verdict = this.rules.decide(who, 'list', path, { query: { limit } }, resource);
      if (!verdict.allowed) break;
    }
    return verdict;
  }

  write(
    who: Requester,
    kind: 'create' | 'update' | 'delete',
    path: string,
    before?: Fields,
    after?: Fields,
  ): Verdict {
    const request = { resource: toResource(after) };
    return this.rules.decide(who, kind, toDatabasePath(path), request, toResource(before));
  }
}

const toDatabasePath = (path: string): Path => [
  'databases',
  '(default)',
  'documents',
  ...path.split('/'),
];
const toResource = (data?: Fields) => (data ? { data } : null);

type Conditions = ListQuery['alternatives'][number];

/** Splits up `in` and `array-contains-any` conditions: returns one list of conditions for each of their values. */
function expandInConditions(conditions: Conditions): Conditions[] {
  const at = conditions.findIndex(({ op }) => op === 'in' || op === 'array-contains-any');
  if (at < 0) return [conditions];
  const { field, op, value } = conditions[at]!;
  return (value as unknown[]).flatMap((one) =>
    expandInConditions(
      conditions.with(at, { field, op: op === 'in' ? '==' : 'array-contains', value: one }),
    ),
  );
}

export interface FileMetadata {
  size: number;
  contentType: string;
}

/** How many documents the rules may read to decide on one file. The hosted service refuses requests that need more. */
const MAX_READS_FOR_FILE = 2;

/** The access rules of stored files. */
export class FileRules {
  private readonly rules: Rules;
  constructor(source: string, read: DocumentReader) {
    this.rules = new Rules(source, read, MAX_READS_FOR_FILE);
  }

  get(who: Requester, path: string, stored?: FileMetadata): Verdict {
    return this.rules.decide(who, 'get', toBucketPath(path), {}, stored ?? null);
  }

  list(who: Requester, folder: string): Verdict {
    const path: Path = [...toBucketPath(folder).filter((name) => name), ANY_ID];
    return this.rules.decide(who, 'list', path, {}, new UnknownData([]));
  }

  write(
    who: Requester,
    kind: 'create' | 'update' | 'delete',
    path: string,
    before?: FileMetadata,
    after?: FileMetadata,
  ): Verdict {
    const resource = after ?? null;
    return this.rules.decide(who, kind, toBucketPath(path), { resource }, before ?? null);
  }
}

const toBucketPath = (path: string): Path => ['b', 'corner-shop.local', 'o', ...path.split('/')];
