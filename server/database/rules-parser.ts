// Reads the text of access rules into functions that can be run.
import {
  RuleError,
  callMethod,
  compare,
  isIn,
  isKind,
  isOf,
  isSame,
  member,
  product,
  truth,
} from './rules-values.ts';

/** What an expression can see while it runs. */
export interface Scope {
  /** `request`, `resource`, and the names in the path. */
  names: Record<string, unknown>;
  /** The given values and `let` values of the function that runs. */
  own: Record<string, unknown>;
  exists: (path: string) => boolean;
  read: (path: string) => unknown;
}
type Term = (scope: Scope) => unknown;

/** One step of a path: a fixed name, or a name for whatever stands there (`rest`: for any number of steps). */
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

/** From the loosest to the closest. `||` and `&&` come before, since they look at one side first. */
const OPERATORS: [RegExp, Record<string, (a: unknown, b: unknown) => unknown>][] = [
  [/==|!=/y, { '==': isSame, '!=': (a, b) => !isSame(a, b) }],
  [/in\b/y, { in: isIn }],
  [/is\b/y, { is: isOf }],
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

const NAME = /[A-Za-z_]\w*/y;
const BLANK = /(?:\s|\/\/[^\n]*)*/y;

/** Either side decides alone, even when the other one fails. */
const either =
  (left: Term, right: Term, decisive: boolean): Term =>
  (scope) => {
    try {
      if (truth(left(scope)) === decisive) return decisive;
    } catch (error) {
      if (truth(right(scope)) === decisive) return decisive;
      throw error;
    }
    return truth(right(scope));
  };

export function parseRules(source: string): Block {
  const root: Block = { path: [], allows: [], blocks: [], functions: new Map() };
  const calls: { name: string; block: Block; at: number }[] = [];
  let block = root;
  let at = 0;

  const lineAt = (place: number) => source.slice(0, place).split('\n').length;
  const fail = (message: string, place = at): never => {
    throw new Error(`Access rules, line ${lineAt(place)}: ${message}`);
  };

  /** The text here, if it has this form. */
  function direct(form: RegExp): RegExpExecArray | null {
    form.lastIndex = at;
    const found = form.exec(source);
    if (found) at = form.lastIndex;
    return found;
  }
  function take(form: RegExp): string | undefined {
    direct(BLANK);
    return direct(form)?.[0];
  }
  const sign = (text: string): boolean => {
    direct(BLANK);
    if (!source.startsWith(text, at)) return false;
    at += text.length;
    return true;
  };
  const need = (text: string): void => {
    if (!sign(text)) fail(`"${text}" is missing.`);
  };
  const name = (): string => take(NAME) ?? fail('a name is missing.');
  function listed<T>(end: string, item: () => T): T[] {
    const items: T[] = [];
    while (!sign(end)) {
      if (items.length) need(',');
      items.push(item());
    }
    return items;
  }

  function content(): void {
    need('{');
    while (!sign('}')) {
      const word = name();
      if (word === 'match') match();
      else if (word === 'allow') allow();
      else if (word === 'function') declare();
      else fail(`"${word}" is unknown.`);
    }
  }

  function match(): void {
    const path: Step[] = [];
    direct(BLANK);
    let step;
    while ((step = direct(/\/(?:\{(\w+)(=\*\*)?\}|([^/{}\s]+))/y))) {
      path.push(step[1] ? { name: step[1], rest: !!step[2] } : { literal: step[3]! });
    }
    const above = block;
    block = { path, allows: [], blocks: [], functions: new Map(), above };
    above.blocks.push(block);
    content();
    block = above;
  }

  function allow(): void {
    const line = lineAt(at);
    const kinds = [name()];
    while (sign(',')) kinds.push(name());
    need(':');
    if (name() !== 'if') fail('"if" is missing.');
    const condition = term();
    need(';');
    block.allows.push({ kinds: kinds.flatMap((kind) => GROUPS[kind] ?? [kind]), condition, line });
  }

  function declare(): void {
    const title = name();
    need('(');
    const parameters = listed(')', name);
    need('{');
    const values: [string, Term][] = [];
    let word;
    while ((word = name()) === 'let') {
      const value = name();
      need('=');
      values.push([value, term()]);
      need(';');
    }
    if (word !== 'return') fail('"return" is missing.');
    const result = term();
    need(';');
    need('}');
    block.functions.set(title, (scope, given) => {
      const own: Record<string, unknown> = {};
      parameters.forEach((parameter, i) => (own[parameter] = given[i]));
      const inside = { ...scope, own };
      for (const [value, work] of values) own[value] = work(inside);
      return result(inside);
    });
  }

  function term(): Term {
    const condition = any();
    if (!sign('?')) return condition;
    const yes = term();
    need(':');
    const no = term();
    return (scope) => (truth(condition(scope)) ? yes(scope) : no(scope));
  }

  function any(): Term {
    let left = all();
    while (sign('||')) left = either(left, all(), true);
    return left;
  }

  function all(): Term {
    let left = operation(0);
    while (sign('&&')) left = either(left, operation(0), false);
    return left;
  }

  function operation(level: number): Term {
    if (level === OPERATORS.length) return not();
    const [signs, operators] = OPERATORS[level]!;
    let left = operation(level + 1);
    let found;
    while ((found = take(signs))) {
      const [first, second, work] = [left, operation(level + 1), operators[found]!];
      left = (scope) => work(first(scope), second(scope));
    }
    return left;
  }

  function not(): Term {
    if (!sign('!')) return access();
    const inner = not();
    return (scope) => !truth(inner(scope));
  }

  /** A value with the fields, places and methods that are asked of it. */
  function access(): Term {
    let value = simple();
    for (;;) {
      const of = value;
      if (sign('.')) {
        const field = name();
        if (sign('(')) {
          const given = listed(')', term);
          value = (scope) =>
            callMethod(
              of(scope),
              field,
              given.map((work) => work(scope)),
            );
        } else {
          value = (scope) => member(of(scope), field);
        }
      } else if (sign('[')) {
        const place = term();
        need(']');
        value = (scope) => member(of(scope), place(scope));
      } else {
        return value;
      }
    }
  }

  function simple(): Term {
    if (sign('(')) {
      const inner = term();
      need(')');
      return inner;
    }
    if (sign('[')) {
      const items = listed(']', term);
      return (scope) => items.map((item) => item(scope));
    }
    if (sign('{')) {
      const entries = listed('}', () => {
        const key = text() ?? fail('a key is missing.');
        need(':');
        return [key, term()] as const;
      });
      return (scope) => Object.fromEntries(entries.map(([key, value]) => [key, value(scope)]));
    }
    const quoted = text();
    if (quoted !== undefined) return () => quoted;
    const digits = take(/\d+(\.\d+)?/y);
    if (digits) return () => Number(digits);
    return source[at] === '/' ? documentPath() : named();
  }

  const text = (): string | undefined => take(/'[^'\n]*'|"[^"\n]*"/y)?.slice(1, -1);

  /** `/databases/…/documents/users/$(uid)`, whose first three steps are always the same. */
  function documentPath(): Term {
    const steps: Term[] = [];
    let step;
    while ((step = direct(/\/(?:(\$\()|(\(default\)|[\w-]+))/y))) {
      const literal = step[2];
      steps.push(step[1] ? term() : () => literal);
      if (step[1]) need(')');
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

  function named(): Term {
    // The rules of files say where they look for documents.
    sign('firestore.');
    const place = at;
    const title = name();
    if (title === 'true') return () => true;
    if (title === 'false') return () => false;
    if (title === 'null') return () => null;
    if (isKind(title)) return () => title;
    if (!sign('(')) {
      return ({ own, names }) => member(Object.hasOwn(own, title) ? own : names, title);
    }
    const given = listed(')', term);
    if (title === 'get') return (scope) => scope.read(given[0]!(scope) as string);
    if (title === 'exists') return (scope) => scope.exists(given[0]!(scope) as string);
    const here = block;
    calls.push({ name: title, block: here, at: place });
    return (scope) =>
      find(title, here)!(
        scope,
        given.map((work) => work(scope)),
      );
  }

  const find = (title: string, from?: Block): ReturnType<Block['functions']['get']> =>
    from && (from.functions.get(title) ?? find(title, from.above));

  take(/rules_version\s*=\s*'2'\s*;/y);
  if (!take(/service\s+[\w.]+/y)) fail('"service" is missing.');
  content();
  for (const call of calls) {
    if (!find(call.name, call.block)) fail(`there is no function ${call.name}.`, call.at);
  }
  return root;
}
