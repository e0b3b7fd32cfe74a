// Evaluates the access rules for their tests: with our own implementation, or with Cloud Firestore's if its emulator is running.
import { readFileSync } from 'node:fs';
import type { Fields, Operator } from '../db.ts';
import { AccessRules, type ListQuery } from './access.ts';
import { encodeFields, encodeValue } from './values.ts';

/** A signed-in user, or null for a guest. */
export type Caller = { uid: string; token: Record<string, unknown> } | null;

interface RulesChecker {
  get(caller: Caller, path: string): boolean | Promise<boolean>;
  list(
    caller: Caller,
    collection: string,
    conditionLists: ListQuery['alternatives'],
  ): boolean | Promise<boolean>;
  /** Whether the user may change the document to `after`; null deletes it. */
  write(caller: Caller, path: string, after: Fields | null): boolean | Promise<boolean>;
}

export const readSource = (file: string) =>
  readFileSync(new URL(`../../${file}`, import.meta.url), 'utf8');

function createLocalChecker(storedDocuments: Record<string, Fields>): RulesChecker {
  const rules = new AccessRules(readSource('firestore.rules'), (path) => storedDocuments[path]);
  return {
    get: (caller, path) => rules.get(caller, path, storedDocuments[path]).allowed,
    list: (caller, collection, conditionLists) =>
      rules.list(caller, collection, { alternatives: conditionLists }).allowed,
    write(caller, path, after) {
      const kind = !after ? 'delete' : storedDocuments[path] ? 'update' : 'create';
      return rules.write(caller, kind, path, storedDocuments[path], after ?? undefined).allowed;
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
  storedDocuments: Record<string, Fields>,
): Promise<RulesChecker> {
  const project = 'corner-shop';
  const documents = `projects/${project}/databases/(default)/documents`;
  const send = async (caller: Caller | 'owner', method: string, body: object, parent = '') => {
    const response = await fetch(`http://${host}/v1/${documents}${parent}:${method}`, {
      method: 'POST',
      headers: caller
        ? { Authorization: `Bearer ${caller === 'owner' ? caller : createUnsignedToken(caller)}` }
        : {},
      body: JSON.stringify(body),
    });
    const text = await response.text();
    if (![200, 403].includes(response.status)) throw new Error(text);
    return response.ok;
  };
  const createCommit = (path: string, data?: Fields | null) => {
    const name = `${documents}/${path}`;
    return { writes: [data ? { update: { name, fields: encodeFields(data) } } : { delete: name }] };
  };

  const files = [{ name: 'firestore.rules', content: readSource('firestore.rules') }];
  const rulesResponse = await fetch(
    `http://${host}/emulator/v1/projects/${project}:securityRules`,
    {
      method: 'PUT',
      body: JSON.stringify({ rules: { files } }),
    },
  );
  const problems = await rulesResponse.text();
  if (!rulesResponse.ok || problems.includes('issues')) throw new Error(problems);
  for (const [path, data] of Object.entries(storedDocuments))
    await send('owner', 'commit', createCommit(path, data));

  return {
    get: (caller, path) => send(caller, 'batchGet', { documents: [`${documents}/${path}`] }),
    list(caller, collection, conditionLists) {
      const slashIndex = collection.lastIndexOf('/');
      const alternatives = conditionLists.map((conditions) => ({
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
        from: [{ collectionId: collection.slice(slashIndex + 1) }],
        ...(conditionLists.some(({ length }) => length > 0) && { where }),
      };
      return send(
        caller,
        'runQuery',
        { structuredQuery },
        slashIndex < 0 ? '' : `/${collection.slice(0, slashIndex)}`,
      );
    },
    async write(caller, path, after) {
      const isAllowed = await send(caller, 'commit', createCommit(path, after));
      if (isAllowed) await send('owner', 'commit', createCommit(path, storedDocuments[path]));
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
  storedDocuments: Record<string, Fields>,
): RulesChecker | Promise<RulesChecker> => {
  const host = process.env['FIRESTORE_EMULATOR_HOST'];
  return host ? createEmulatorChecker(host, storedDocuments) : createLocalChecker(storedDocuments);
};
