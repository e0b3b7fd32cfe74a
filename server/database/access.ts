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
  const matchPlaceholder = (length: number) => {
    const matchedParts = path.slice(0, length);
    const value = matchedParts.includes(ANY_ID) ? new UnknownData([]) : matchedParts.join('/');
    return matchPath(others, path.slice(length)).map(({ left, names }) => ({
      left,
      names: { [step.name]: value, ...names },
    }));
  };
  if (!step.rest) return path.length ? matchPlaceholder(1) : [];
  return Array.from({ length: path.length + 1 }, (_, length) => length).flatMap(matchPlaceholder);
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
    requester: Requester,
    kind: RequestKind,
    path: Path,
    request: Fields,
    resource: unknown,
  ): Verdict {
    if (requester?.owner) return { allowed: true, reason: 'owner' };
    const auth = requester && { uid: requester.uid, token: requester.token };
    const documentCache = new Map<string, Fields | undefined>();
    const find = (document: string) => {
      if (!documentCache.has(document)) documentCache.set(document, this.read(document));
      return documentCache.get(document);
    };
    const exists = (document: string) => find(document) !== undefined;
    const read = (document: string) => {
      const data = find(document);
      if (!data) throw new RuleError(`no document ${document}`);
      return { data };
    };
    const names = { request: { ...request, auth }, resource };
    const refusedLines: number[] = [];
    const line = this.findAllowingLine(
      this.root,
      kind,
      path,
      { names, own: {}, exists, read },
      refusedLines,
    );
    if (documentCache.size > this.maxReads)
      return { allowed: false, reason: `they look into ${[...documentCache.keys()].join(', ')}` };
    if (line) return { allowed: true, reason: `line ${line}` };
    return {
      allowed: false,
      reason: refusedLines.length ? `line ${refusedLines.join(', ')}` : 'no line allows this',
    };
  }

  /** Returns the line of the first rule that allows the request. Adds the lines of the rules that refused it to `refusedLines`. */
  private findAllowingLine(
    block: RulesBlock,
    kind: RequestKind,
    path: Path,
    scope: Scope,
    refusedLines: number[],
  ): number | undefined {
    for (const { left, names } of matchPath(block.path, path)) {
      const innerScope = { ...scope, names: { ...scope.names, ...names } };
      if (!left.length) {
        for (const { kinds, condition, line } of block.allows) {
          if (!kinds.includes(kind)) continue;
          if (holds(condition, innerScope)) return line;
          refusedLines.push(line);
        }
      }
      for (const innerBlock of block.blocks) {
        const line = this.findAllowingLine(innerBlock, kind, left, innerScope, refusedLines);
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

  get(requester: Requester, path: string, storedFields?: Fields): Verdict {
    return this.rules.decide(requester, 'get', toDatabasePath(path), {}, toResource(storedFields));
  }

  /** Checks a query without reading documents: it is allowed only if every document that it could find may be read. */
  list(requester: Requester, collectionPath: string, { alternatives, limit }: ListQuery): Verdict {
    const path: Path = [...toDatabasePath(collectionPath), ANY_ID];
    let verdict: Verdict = { allowed: true, reason: 'finds nothing' };
    for (const conditions of alternatives.flatMap(expandInConditions)) {
      const resource = { data: new UnknownData(conditions) };
      verdict = this.rules.decide(requester, 'list', path, { query: { limit } }, resource);
      if (!verdict.allowed) break;
    }
    return verdict;
  }

  write(
    requester: Requester,
    kind: 'create' | 'update' | 'delete',
    path: string,
    before?: Fields,
    after?: Fields,
  ): Verdict {
    const request = { resource: toResource(after) };
    return this.rules.decide(requester, kind, toDatabasePath(path), request, toResource(before));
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
  const index = conditions.findIndex(({ op }) => op === 'in' || op === 'array-contains-any');
  if (index < 0) return [conditions];
  const { field, op, value } = conditions[index]!;
  return (value as unknown[]).flatMap((element) =>
    expandInConditions(
      conditions.with(index, { field, op: op === 'in' ? '==' : 'array-contains', value: element }),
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

  get(requester: Requester, path: string, storedFile?: FileMetadata): Verdict {
    return this.rules.decide(requester, 'get', toBucketPath(path), {}, storedFile ?? null);
  }

  list(requester: Requester, folder: string): Verdict {
    const path: Path = [...toBucketPath(folder).filter((name) => name), ANY_ID];
    return this.rules.decide(requester, 'list', path, {}, new UnknownData([]));
  }

  write(
    requester: Requester,
    kind: 'create' | 'update' | 'delete',
    path: string,
    before?: FileMetadata,
    after?: FileMetadata,
  ): Verdict {
    const resource = after ?? null;
    return this.rules.decide(requester, kind, toBucketPath(path), { resource }, before ?? null);
  }
}

const toBucketPath = (path: string): Path => ['b', 'corner-shop.local', 'o', ...path.split('/')];
