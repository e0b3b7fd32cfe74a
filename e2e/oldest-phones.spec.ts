import { globSync, readFileSync } from 'node:fs';
import mdn from '@mdn/browser-compat-data' with { type: 'json' };
import type { CompatStatement, Identifier } from '@mdn/browser-compat-data/types';
import { expect, test } from '@playwright/test';
import { parseAst } from 'rolldown/parseAst';

/** The browsers' names in `.browserslistrc`, and in the compatibility data. */
const names = { ios_saf: 'safari_ios', chrome: 'chrome_android' } as const;

const oldest = Array.from(
  readFileSync('.browserslistrc', 'utf8').matchAll(/^(\w+) >= ([\d.]+)$/gm),
  ([, name, version]) => [names[name as keyof typeof names], Number(version)] as const,
);

const isEverywhere = ({ support }: CompatStatement) =>
  oldest.every(([browser, version]) =>
    [support[browser] ?? []]
      .flat()
      .some(
        ({ version_added: since, flags }) =>
          since && !flags && parseFloat(since.replace('≤', '')) <= version,
      ),
  );

/** Whether an object only has static functions. */
const isToolbox = (name: string) => ['Atomics', 'Intl', 'JSON', 'Math', 'Reflect'].includes(name);

/**
 * Returns what some of these browsers lack, such as "new Temporal", "URL.parse" and ".toHex". The last form can be a method of
 * any object.
 */
function findMissing(): string[] {
  const [missing, present] = [new Set<string>(), new Set<string>()];
  const all = { ...mdn.javascript.builtins, ...mdn.api } as Record<string, Identifier>;
  for (const [name, members] of Object.entries(all)) {
    const isKnown = !members.__compat || isEverywhere(members.__compat);
    if (!isKnown) missing.add(`new ${name}`);
    for (const [key, { __compat }] of Object.entries(members) as [string, Identifier][]) {
      if (!__compat || key === name || key.endsWith('_event')) continue;
      const member = key.replace('_static', '');
      const isStatic = member !== key || isToolbox(name);
      // Methods of a missing object can't be called: `new` has already been reported.
      if (!isKnown && !isStatic) continue;
      const isHere = isKnown && isEverywhere(__compat);
      if (isHere) present.add(`.${member}`);
      else missing.add(isStatic ? `${name}.${member}` : `.${member}`);
    }
  }
  return [...missing].filter((name) => !present.has(name));
}

type Node = { type: string; [part: string]: unknown };
const isNode = (part: unknown): part is Node => typeof part === 'object' && part !== null;

const nameOf = (key: unknown, isComputed: unknown): string | undefined => {
  if (!isNode(key)) return undefined;
  if (key.type === 'Literal') return String(key['value']);
  return key.type === 'Identifier' && !isComputed ? String(key['name']) : undefined;
};

/** Collects what a program calls, and what it defines itself or checks before it calls it. */
function read(program: unknown, calls: Set<string>, minds: Set<string>): void {
  const visit = (node: unknown, parent?: Node): void => {
    if (!isNode(node)) return;
    const { type } = node;
    minds.add(`new ${nameOf(node['id'], false)}`);
    if (type === 'MemberExpression') {
      const member = nameOf(node['property'], node['computed']);
      const isCalled = parent?.type === 'CallExpression' && parent['callee'] === node;
      const list = isCalled && !parent['optional'] ? calls : minds;
      list.add(`.${member}`).add(`${nameOf(node['object'], false)}.${member}`);
    } else if (['Property', 'MethodDefinition', 'PropertyDefinition'].includes(type)) {
      minds.add(`.${nameOf(node['key'], node['computed'])}`);
    } else if (type === 'NewExpression') calls.add(`new ${nameOf(node['callee'], false)}`);
    else if (type === 'UnaryExpression') minds.add(`new ${nameOf(node['argument'], false)}`);
    for (const part of Object.values(node)) visit(part, Array.isArray(node) ? parent : node);
  };
  visit(program);
}

/** The PDF viewer defines these if they are missing, or tries them first. */
const lent = [
  'AbortSignal.any',
  'ImageDecoder.isTypeSupported',
  'JSON.isRawJSON',
  'JSON.rawJSON',
  'URL.parse',
];

test('the oldest supported browsers have all functions that the app calls', () => {
  const missing = findMissing();
  expect(missing).toContain('.withResolvers');
  const [calls, minds] = [new Set<string>(), new Set(lent)];
  for (const file of globSync('dist/app/browser/*.js')) {
    read(parseAst(readFileSync(file, 'utf8')), calls, minds);
  }
  expect(missing.filter((name) => calls.has(name) && !minds.has(name))).toEqual([]);
});
