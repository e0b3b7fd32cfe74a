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
  multiply,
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
type Expression = (scope: Scope) => unknown;

/** One part of a path: a fixed name, or a placeholder for any name (with `rest`, for any number of parts). */
export type PathSegment = { literal: string } | { name: string; rest: boolean };

export interface RulesBlock {
  path: PathSegment[];
  allows: { kinds: string[]; condition: Expression; line: number }[];
  blocks: RulesBlock[];
  functions: Map<string, (scope: Scope, args: unknown[]) => unknown>;
  above?: RulesBlock;
}

const KINDS_BY_GROUP: Record<string, string[]> = {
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
  [/\*/y, { '*': multiply }],
];

/**
 * Combines two conditions with `||` (`decisive` is true) or `&&` (`decisive` is false). One side can decide even if the other one
 * throws.
 */
const combineConditions =
  (left: Expression, right: Expression, decisive: boolean): Expression =>
  (scope) => {
    try {
      if (expectBoolean(left(scope)) === decisive) return decisive;
    } catch (error) {
      if (expectBoolean(right(scope)) === decisive) return decisive;
      throw error;
    }
    return expectBoolean(right(scope));
  };

export const parseRules = (source: string): RulesBlock => new RulesParser(source).parse();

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
class RulesParser {
  private readonly scanner: RulesScanner;
  private readonly root: RulesBlock = { path: [], allows: [], blocks: [], functions: new Map() };
  /** The block that is being parsed. */
  private block = this.root;
  private readonly calls: { name: string; block: RulesBlock; at: number }[] = [];

  constructor(source: string) {
    this.scanner = new RulesScanner(source);
  }

  parse(): RulesBlock {
    this.scanner.readMatch(/rules_version\s*=\s*'2'\s*;/y);
    if (!this.scanner.readMatch(/service\s+[\w.]+/y)) this.scanner.fail('"service" is missing.');
    this.content();
    // Checked at the end, because a function may be declared after its first call.
    for (const { name, block, at } of this.calls) {
      if (!findFunction(name, block)) this.scanner.fail(`there is no function ${name}.`, at);
    }
    return this.root;
  }

  private content(): void {
    this.scanner.expect('{');
    while (!this.scanner.accept('}')) {
      const word = this.scanner.readName();
      if (word === 'match') this.match();
      else if (word === 'allow') this.allow();
      else if (word === 'function') this.define();
      else this.scanner.fail(`"${word}" is unknown.`);
    }
  }

  private match(): void {
    const path: PathSegment[] = [];
    this.scanner.skipBlank();
    let segment;
    while ((segment = this.scanner.readMatchHere(/\/(?:\{(\w+)(=\*\*)?\}|([^/{}\s]+))/y))) {
      path.push(segment[1] ? { name: segment[1], rest: !!segment[2] } : { literal: segment[3]! });
    }
    const parentBlock = this.block;
    this.block = { path, allows: [], blocks: [], functions: new Map(), above: parentBlock };
    parentBlock.blocks.push(this.block);
    this.content();
    this.block = parentBlock;
  }

  private allow(): void {
    const { line } = this.scanner;
    const kinds = [this.scanner.readName()];
    while (this.scanner.accept(',')) kinds.push(this.scanner.readName());
    this.scanner.expect(':');
    if (this.scanner.readName() !== 'if') this.scanner.fail('"if" is missing.');
    const condition = this.term();
    this.scanner.expect(';');
    this.block.allows.push({
      kinds: kinds.flatMap((kind) => KINDS_BY_GROUP[kind] ?? [kind]),
      condition,
      line,
    });
  }

  private define(): void {
    const title = this.scanner.readName();
    this.scanner.expect('(');
    const parameters = this.scanner.readList(')', () => this.scanner.readName());
    this.scanner.expect('{');
    const values: [string, Expression][] = [];
    let word;
    while ((word = this.scanner.readName()) === 'let') {
      const variableName = this.scanner.readName();
      this.scanner.expect('=');
      values.push([variableName, this.term()]);
      this.scanner.expect(';');
    }
    if (word !== 'return') this.scanner.fail('"return" is missing.');
    const result = this.term();
    this.scanner.expect(';');
    this.scanner.expect('}');
    this.block.functions.set(title, (scope, args) => {
      const own: Record<string, unknown> = {};
      parameters.forEach((parameter, i) => (own[parameter] = args[i]));
      const innerScope = { ...scope, own };
      for (const [variableName, expression] of values) own[variableName] = expression(innerScope);
      return result(innerScope);
    });
  }

  private term(): Expression {
    const condition = this.any();
    if (!this.scanner.accept('?')) return condition;
    const thenExpression = this.term();
    this.scanner.expect(':');
    const elseExpression = this.term();
    return (scope) =>
      expectBoolean(condition(scope)) ? thenExpression(scope) : elseExpression(scope);
  }

  private any(): Expression {
    let left = this.all();
    while (this.scanner.accept('||')) left = combineConditions(left, this.all(), true);
    return left;
  }

  private all(): Expression {
    let left = this.operation(0);
    while (this.scanner.accept('&&')) left = combineConditions(left, this.operation(0), false);
    return left;
  }

  private operation(level: number): Expression {
    if (level === OPERATORS.length) return this.not();
    const [signPattern, operators] = OPERATORS[level]!;
    let left = this.operation(level + 1);
    let sign;
    while ((sign = this.scanner.readMatch(signPattern))) {
      const [first, second, operator] = [left, this.operation(level + 1), operators[sign]!];
      left = (scope) => operator(first(scope), second(scope));
    }
    return left;
  }

  private not(): Expression {
    if (!this.scanner.accept('!')) return this.access();
    const operand = this.not();
    return (scope) => !expectBoolean(operand(scope));
  }

  /** Parses a value, followed by any number of fields, methods and indexes. */
  private access(): Expression {
    let value = this.simple();
    for (;;) {
      const target = value;
      if (this.scanner.accept('.')) {
        const field = this.scanner.readName();
        if (this.scanner.accept('(')) {
          const args = this.scanner.readList(')', () => this.term());
          value = (scope) =>
            callMethod(
              target(scope),
              field,
              args.map((expression) => expression(scope)),
            );
        } else {
          value = (scope) => readMember(target(scope), field);
        }
      } else if (this.scanner.accept('[')) {
        const index = this.term();
        this.scanner.expect(']');
        value = (scope) => readMember(target(scope), index(scope));
      } else {
        return value;
      }
    }
  }

  private simple(): Expression {
    if (this.scanner.accept('(')) {
      const expression = this.term();
      this.scanner.expect(')');
      return expression;
    }
    if (this.scanner.accept('[')) {
      const items = this.scanner.readList(']', () => this.term());
      return (scope) => items.map((item) => item(scope));
    }
    if (this.scanner.accept('{')) {
      const entries = this.scanner.readList('}', () => {
        const key = this.scanner.readString() ?? this.scanner.fail('a key is missing.');
        this.scanner.expect(':');
        return [key, this.term()] as const;
      });
      return (scope) => Object.fromEntries(entries.map(([key, value]) => [key, value(scope)]));
    }
    const text = this.scanner.readString();
    if (text !== undefined) return () => text;
    const digits = this.scanner.readMatch(/\d+(\.\d+)?/y);
    if (digits) return () => Number(digits);
    return this.scanner.nextCharacter === '/' ? this.documentPath() : this.named();
  }

  /** Parses a path such as `/databases/…/documents/users/$(uid)`. Drops the first three parts, which are always the same. */
  private documentPath(): Expression {
    const segments: Expression[] = [];
    let segment;
    while ((segment = this.scanner.readMatchHere(/\/(?:(\$\()|(\(default\)|[\w-]+))/y))) {
      const literal = segment[2];
      segments.push(segment[1] ? this.term() : () => literal);
      if (segment[1]) this.scanner.expect(')');
    }
    return (scope) =>
      segments
        .slice(3)
        .map((expression) => {
          const id = expression(scope);
          if (typeof id === 'string' && id && !id.includes('/')) return id;
          throw new RuleError('no document id');
        })
        .join('/');
  }

  private named(): Expression {
    // In `storage.rules`, the functions that read documents start with `firestore.`.
    this.scanner.accept('firestore.');
    const { position } = this.scanner;
    const title = this.scanner.readName();
    if (title === 'true') return () => true;
    if (title === 'false') return () => false;
    if (title === 'null') return () => null;
    if (isTypeName(title)) return () => title;
    if (!this.scanner.accept('(')) {
      return ({ own, names }) => readMember(Object.hasOwn(own, title) ? own : names, title);
    }
    const args = this.scanner.readList(')', () => this.term());
    if (title === 'get') return (scope) => scope.read(args[0]!(scope) as string);
    if (title === 'exists') return (scope) => scope.exists(args[0]!(scope) as string);
    const currentBlock = this.block;
    this.calls.push({ name: title, block: currentBlock, at: position });
    return (scope) =>
      findFunction(title, currentBlock)!(
        scope,
        args.map((expression) => expression(scope)),
      );
  }
}

const findFunction = (
  name: string,
  from?: RulesBlock,
): ReturnType<RulesBlock['functions']['get']> =>
  from && (from.functions.get(name) ?? findFunction(name, from.above));
