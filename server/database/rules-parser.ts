// Parses access rules into functions that can be run.
import { RulesScanner } from './rules-scanner.ts';
import {
  RuleError,
  callMethod,
  compare,
  expectBoolean,
  isIn,
  isOfType,
  isSame,
  isTypeName,
  product,
  readMember,
} from './rules-values.ts';

/** The variables and functions that an expression can use. */
export interface Scope {
  /** `request`, `resource`, and the placeholders in the path, such as `uid`. */
  names: Record<string, unknown>;
  /** The parameters and `let` variables of the function that runs. */
  own: Record<string, unknown>;
  exists: (path: string) => boolean;
  read: (path: string) => unknown;
}
type Term = (scope: Scope) => unknown;

/** One part of a path: a fixed name, or a placeholder for any name (with `rest`, for any number of parts). */
export type Step = { literal: string } | { name: string; rest: boolean };

export interface Block {
  path: Step[];
  allows: { kinds: string[]; condition: Term; line: number }[];
  blocks: Block[];
  functions: Map<string, (scope: Scope, given: unknown[]) => unknown>;
  above?: Block;
}

const GROUPS: Record<string, string[]> = {
  read: ['get', 'list'],
  write: ['create', 'update', 'delete'],
};

/**
 * From the lowest precedence to the highest. `||` and `&&` are parsed separately, because the result may depend on one side only.
 */
const OPERATORS: [RegExp, Record<string, (a: unknown, b: unknown) => unknown>][] = [
  [/==|!=/y, { '==': isSame, '!=': (a, b) => !isSame(a, b) }],
  [/in\b/y, { in: isIn }],
  [/is\b/y, { is: isOfType }],
  [
    /[<>]=?/y,
    {
      '<': (a, b) => compare(a, b) < 0,
      '<=': (a, b) => compare(a, b) <= 0,
      '>': (a, b) => compare(a, b) > 0,
      '>=': (a, b) => compare(a, b) >= 0,
    },
  ],
  [/\*/y, { '*': product }],
];

/**
 * Combines two conditions with `||` (`decisive` is true) or `&&` (`decisive` is false). One side can decide even if the other one
 * throws.
 */
const either =
  (left: Term, right: Term, decisive: boolean): Term =>
  (scope) => {
    try {
      if (expectBoolean(left(scope)) === decisive) return decisive;
    } catch (error) {
      if (expectBoolean(right(scope)) === decisive) return decisive;
      throw error;
    }
    return expectBoolean(right(scope));
  };

export const parseRules = (source: string): Block => new Grammar(source).rules();

/**
 * The grammar, from the outermost part to the innermost. The method of the same name parses each part:
 *
 *     content     { match … allow … function … }
 *     match       match /users/{uid} content
 *     allow       allow read, write: if term;
 *     define      function isOwner(uid) { let one = term; return term; }
 *     term        any ? term : term
 *     any         all || all
 *     all         operation && operation
 *     operation   not == not, and the other OPERATORS
 *     not         !access
 *     access      simple.field.method(term)[term]
 *     simple      (term)  [term, term]  { 'key': term }  'text'  1.5  documentPath  named
 *     named       true  request  isOwner(term)
 */
class Grammar {
  private readonly text: RulesScanner;
  private readonly root: Block = { path: [], allows: [], blocks: [], functions: new Map() };
  /** The block that is being parsed. */
  private block = this.root;
  private readonly calls: { name: string; block: Block; at: number }[] = [];

  constructor(source: string) {
    this.text = new RulesScanner(source);
  }

  rules(): Block {
    this.text.take(/rules_version\s*=\s*'2'\s*;/y);
    if (!this.text.take(/service\s+[\w.]+/y)) this.text.fail('"service" is missing.');
    this.content();
    // Checked at the end, because a function may be declared after its first call.
    for (const { name, block, at } of this.calls) {
      if (!functionNamed(name, block)) this.text.fail(`there is no function ${name}.`, at);
    }
    return this.root;
  }

  private content(): void {
    this.text.need('{');
    while (!this.text.sign('}')) {
      const word = this.text.name();
      if (word === 'match') this.match();
      else if (word === 'allow') this.allow();
      else if (word === 'function') this.define();
      else this.text.fail(`"${word}" is unknown.`);
    }
  }

  private match(): void {
    const path: Step[] = [];
    this.text.skipBlank();
    let step;
    while ((step = this.text.direct(/\/(?:\{(\w+)(=\*\*)?\}|([^/{}\s]+))/y))) {
      path.push(step[1] ? { name: step[1], rest: !!step[2] } : { literal: step[3]! });
    }
    const above = this.block;
    this.block = { path, allows: [], blocks: [], functions: new Map(), above };
    above.blocks.push(this.block);
    this.content();
    this.block = above;
  }

  private allow(): void {
    const { line } = this.text;
    const kinds = [this.text.name()];
    while (this.text.sign(',')) kinds.push(this.text.name());
    this.text.need(':');
    if (this.text.name() !== 'if') this.text.fail('"if" is missing.');
    const condition = this.term();
    this.text.need(';');
    this.block.allows.push({
      kinds: kinds.flatMap((kind) => GROUPS[kind] ?? [kind]),
      condition,
      line,
    });
  }

  private define(): void {
    const title = this.text.name();
    this.text.need('(');
    const parameters = this.text.listed(')', () => this.text.name());
    this.text.need('{');
    const values: [string, Term][] = [];
    let word;
    while ((word = this.text.name()) === 'let') {
      const value = this.text.name();
      this.text.need('=');
      values.push([value, this.term()]);
      this.text.need(';');
    }
    if (word !== 'return') this.text.fail('"return" is missing.');
    const result = this.term();
    this.text.need(';');
    this.text.need('}');
    this.block.functions.set(title, (scope, given) => {
      const own: Record<string, unknown> = {};
      parameters.forEach((parameter, i) => (own[parameter] = given[i]));
      const inside = { ...scope, own };
      for (const [value, work] of values) own[value] = work(inside);
      return result(inside);
    });
  }

  private term(): Term {
    const condition = this.any();
    if (!this.text.sign('?')) return condition;
    const yes = this.term();
    this.text.need(':');
    const no = this.term();
    return (scope) => (expectBoolean(condition(scope)) ? yes(scope) : no(scope));
  }

  private any(): Term {
    let left = this.all();
    while (this.text.sign('||')) left = either(left, this.all(), true);
    return left;
  }

  private all(): Term {
    let left = this.operation(0);
    while (this.text.sign('&&')) left = either(left, this.operation(0), false);
    return left;
  }

  private operation(level: number): Term {
    if (level === OPERATORS.length) return this.not();
    const [signs, operators] = OPERATORS[level]!;
    let left = this.operation(level + 1);
    let found;
    while ((found = this.text.take(signs))) {
      const [first, second, work] = [left, this.operation(level + 1), operators[found]!];
      left = (scope) => work(first(scope), second(scope));
    }
    return left;
  }

  private not(): Term {
    if (!this.text.sign('!')) return this.access();
    const inner = this.not();
    return (scope) => !expectBoolean(inner(scope));
  }

  /** Parses a value, followed by any number of fields, methods and indexes. */
  private access(): Term {
    let value = this.simple();
    for (;;) {
      const of = value;
      if (this.text.sign('.')) {
        const field = this.text.name();
        if (this.text.sign('(')) {
          const given = this.text.listed(')', () => this.term());
          value = (scope) =>
            callMethod(
              of(scope),
              field,
              given.map((work) => work(scope)),
            );
        } else {
          value = (scope) => readMember(of(scope), field);
        }
      } else if (this.text.sign('[')) {
        const place = this.term();
        this.text.need(']');
        value = (scope) => readMember(of(scope), place(scope));
      } else {
        return value;
      }
    }
  }

  private simple(): Term {
    if (this.text.sign('(')) {
      const inner = this.term();
      this.text.need(')');
      return inner;
    }
    if (this.text.sign('[')) {
      const items = this.text.listed(']', () => this.term());
      return (scope) => items.map((item) => item(scope));
    }
    if (this.text.sign('{')) {
      const entries = this.text.listed('}', () => {
        const key = this.text.quoted() ?? this.text.fail('a key is missing.');
        this.text.need(':');
        return [key, this.term()] as const;
      });
      return (scope) => Object.fromEntries(entries.map(([key, value]) => [key, value(scope)]));
    }
    const quoted = this.text.quoted();
    if (quoted !== undefined) return () => quoted;
    const digits = this.text.take(/\d+(\.\d+)?/y);
    if (digits) return () => Number(digits);
    return this.text.next === '/' ? this.documentPath() : this.named();
  }

  /** Parses a path such as `/databases/…/documents/users/$(uid)`. Drops the first three parts, which are always the same. */
  private documentPath(): Term {
    const steps: Term[] = [];
    let step;
    while ((step = this.text.direct(/\/(?:(\$\()|(\(default\)|[\w-]+))/y))) {
      const literal = step[2];
      steps.push(step[1] ? this.term() : () => literal);
      if (step[1]) this.text.need(')');
    }
    return (scope) =>
      steps
        .slice(3)
        .map((work) => {
          const id = work(scope);
          if (typeof id === 'string' && id && !id.includes('/')) return id;
          throw new RuleError('no document id');
        })
        .join('/');
  }

  private named(): Term {
    // In `storage.rules`, the functions that read documents start with `firestore.`.
    this.text.sign('firestore.');
    const { at } = this.text;
    const title = this.text.name();
    if (title === 'true') return () => true;
    if (title === 'false') return () => false;
    if (title === 'null') return () => null;
    if (isTypeName(title)) return () => title;
    if (!this.text.sign('(')) {
      return ({ own, names }) => readMember(Object.hasOwn(own, title) ? own : names, title);
    }
    const given = this.text.listed(')', () => this.term());
    if (title === 'get') return (scope) => scope.read(given[0]!(scope) as string);
    if (title === 'exists') return (scope) => scope.exists(given[0]!(scope) as string);
    const here = this.block;
    this.calls.push({ name: title, block: here, at });
    return (scope) =>
      functionNamed(title, here)!(
        scope,
        given.map((work) => work(scope)),
      );
  }
}

const functionNamed = (name: string, from?: Block): ReturnType<Block['functions']['get']> =>
  from && (from.functions.get(name) ?? functionNamed(name, from.above));
