// Evaluates the access rules for their tests: with our own implementation, or with Cloud Firestore's if its emulator is running.
import { readFileSync } from 'node:fs';
import type { Fields, Operator } from '../db.ts';
import { AccessRules, type ListQuery } from './access.ts';
import { encodeFields, encodeValue } from './values.ts';

/** A signed-in user, or null for a guest. */
export type Caller = { uid: string; token: Record<string, unknown> } | null;

interface RulesChecker {
  get(who: Caller, path: string): boolean | Promise<boolean>;
  list(
    who: Caller,
    collection: string,
    either: ListQuery['alternatives'],
  ): boolean | Promise<boolean>;
  /** Whether the user may change the document to `after`; null deletes it. */
  write(who: Caller, path: string, after: Fields | null): boolean | Promise<boolean>;
}

export const readSource = (file: string) =>
  readFileSync(new URL(`../../${file}`, import.meta.url), 'utf8');

function createLocalChecker(stored: Record<string, Fields>): RulesChecker {
  const rules = new AccessRules(readSource('firestore.rules'), (path) => stored[path]);
  return {
    get: (who, path) => rules.get(who, path, stored[path]).allowed,
    list: (who, collection, either) =>
      rules.list(who, collection, { alternatives: either }).allowed,
    write(who, path, after) {
      const kind = !after ? 'delete' : stored[path] ? 'update' : 'create';
      return rules.write(who, kind, path, stored[path], after ?? undefined).allowed;
    },
  };
}

const OPERATORS: Partial<Record<Operator, string>> = {
  '==': 'EQUAL',
  '<': 'LESS_THAN',
  in: 'IN',
  'array-contains': 'ARRAY_CONTAINS',
};

async function createEmulatorChecker(
  host: string,
  stored: Record<string, Fields>,
): Promise<RulesChecker> {
  const project = 'corner-shop';
  const documents = `projects/${project}/databases/(default)/documents`;
  const send = async (who: Caller | 'owner', method: string, body: object, parent = '') => {
    const response = await fetch(`http://${host}/v1/${documents}${parent}:${method}`, {
      method: 'POST',
      headers: who
        ? { Authorization: `Bearer ${who === 'owner' ? who : createUnsignedToken(who)}` }
        : {},
      body: JSON.stringify(body),
    });
    const text = await response.text();
    if (![200, 403].includes(response.status)) throw new Error(text);
    return response.ok;
  };
  const writing = (path: string, data?: Fields | null) => {
    const name = `${documents}/${path}`;
    return { writes: [data ? { update: { name, fields: encodeFields(data) } } : { delete: name }] };
  };

  const files = [{ name: 'firestore.rules', content: readSource('firestore.rules') }];
  const loaded = await fetch(`http://${host}/emulator/v1/projects/${project}:securityRules`, {
    method: 'PUT',
    body: JSON.stringify({ rules: { files } }),
  });
  const problems = await loaded.text();
  if (!loaded.ok || problems.includes('issues')) throw new Error(problems);
  for (const [path, data] of Object.entries(stored))
    await send('owner', 'commit', writing(path, data));

  return {
    get: (who, path) => send(who, 'batchGet', { documents: [`${documents}/${path}`] }),
    list(who, collection, either) {
      const at = collection.lastIndexOf('/');
      const alternatives = either.map((conditions) => ({
        compositeFilter: {
          op: 'AND',
          filters: conditions.map(({ field, op, value }) => ({
            fieldFilter: {
              field: { fieldPath: field },
              op: OPERATORS[op],
              value: encodeValue(value),
            },
          })),
        },
      }));
      const where = { compositeFilter: { op: 'OR', filters: alternatives } };
      const structuredQuery = {
        from: [{ collectionId: collection.slice(at + 1) }],
        ...(either.some(({ length }) => length > 0) && { where }),
      };
      return send(
        who,
        'runQuery',
        { structuredQuery },
        at < 0 ? '' : `/${collection.slice(0, at)}`,
      );
    },
    async write(who, path, after) {
      const isAllowed = await send(who, 'commit', writing(path, after));
      if (isAllowed) await send('owner', 'commit', writing(path, stored[path]));
      return isAllowed;
    },
  };
}

/** Returns an unsigned token, which the emulator accepts. */
const createUnsignedToken = ({ uid, token }: NonNullable<Caller>) =>
  [
    { alg: 'none', typ: 'JWT' },
    { sub: uid, user_id: uid, iat: 1, exp: 4e9, ...token },
  ]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.') + '.';

export const createRulesChecker = (
  stored: Record<string, Fields>,
): RulesChecker | Promise<RulesChecker> => {
  const host = process.env['FIRESTORE_EMULATOR_HOST'];
  return host ? createEmulatorChecker(host, stored) : createLocalChecker(stored);
};
