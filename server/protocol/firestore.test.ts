import { setImmediate } from 'node:timers/promises';
import { once } from 'node:events';
import { type Server, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Documents } from '../database/documents.ts';
import { encodeFields } from '../database/values.ts';
import { DailyQuota } from './daily-quota.ts';
import { firestoreHandler } from './firestore.ts';
import type { Access } from './guard.ts';
import { startTestServer } from './test-server.ts';
import { endRequestsToFreeMemory } from './memory-limit.ts';

const yes = () => ({ allowed: true, reason: '' });
let isBlocked = false;
const access: Access = {
  get: (_, __, stored) => ({ allowed: stored?.['hidden'] !== true, reason: 'line 1' }),
  list: () => ({ allowed: !isBlocked, reason: 'line 2' }),
  write: yes,
};

let documents: Documents;
let server: Server;
let address: string;

beforeEach(async () => {
  isBlocked = false;
  documents = new Documents(new DatabaseSync(':memory:'));
  const port = firestoreHandler(documents, access, () => null);
  server = createServer(port).on('close', () => port.close());
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port: number } = server.address() as AddressInfo;
  address = `http://127.0.0.1:${number}/google.firestore.v1.Firestore`;
});

afterEach(() => {
  server.closeAllConnections();
  server.close();
});

const post = async (channel: string, first: number, ...messages: object[]) => {
  const fields = messages.map(
    (message, i) => `req${i}___data__=${encodeURIComponent(JSON.stringify(message))}`,
  );
  const body = [`count=${messages.length}`, `ofs=${first}`, ...fields].join('&');
  return fetch(`${address}/${channel}`, { method: 'POST', body });
};

/** Returns the messages of each complete chunk. A chunk begins with its length. */
async function* pieces(response: Response): AsyncGenerator<[number: number, message: unknown][]> {
  let text = '';
  for await (const part of response.body!.pipeThrough(new TextDecoderStream())) {
    text += part;
    for (let found; (found = /^(\d+)\n/.exec(text));) {
      const end = found[0].length + Number(found[1]);
      if (text.length < end) break;
      yield JSON.parse(text.slice(found[0].length, end));
      text = text.slice(end);
    }
  }
}

async function openChannel(kind: 'Listen' | 'Write', first: object) {
  const { value } = await pieces(await post(`${kind}/channel`, 0, first)).next();
  const [, id] = value[0][1] as string[];
  const channel = `${kind}/channel?SID=${id}`;
  const back = (after: number) => fetch(`${address}/${channel}&RID=rpc&CI=0&AID=${after}`);
  return { channel, back };
}

const append = (n: number) => ({
  writes: [
    {
      update: { name: 'projects/p/databases/(default)/documents/c/a' },
      updateMask: {},
      updateTransforms: [
        { fieldPath: 'list', appendMissingElements: { values: [{ integerValue: String(n) }] } },
        { fieldPath: 'count', increment: { integerValue: '1' } },
      ],
    },
  ],
});

it('handles messages once and in order, even if they arrive too early or twice', async () => {
  const { channel, back } = await openChannel('Write', {});
  const answers = pieces(await back(0));
  await post(channel, 3, append(3));
  await post(channel, 1, append(1));
  await post(channel, 1, append(1), append(2), append(3), append(4));
  let answered = 0;
  for await (const messages of answers) {
    answered += messages.filter(([, message]) =>
      JSON.stringify(message).includes('commitTime'),
    ).length;
    if (answered === 4) break;
  }
  expect(documents.read('c/a')!.fields).toEqual({
    list: {
      arrayValue: { values: ['1', '2', '3', '4'].map((integerValue) => ({ integerValue })) },
    },
    count: { integerValue: '4' },
  });
});

it.each([
  [
    'commit',
    { writes: Array(501).fill({ verify: 'projects/p/databases/(default)/documents/c/a' }) },
  ],
  ['batchGet', { documents: Array(501).fill('projects/p/databases/(default)/documents/c/a') }],
  [
    'runQuery',
    {
      structuredQuery: {
        from: [{ collectionId: 'c' }],
        where: {
          compositeFilter: {
            op: 'AND',
            filters: Array(101).fill({ unaryFilter: { op: 'IS_NULL', field: { fieldPath: 'a' } } }),
          },
        },
      },
    },
  ],
  // A path with 100,000 levels once ended the server.
  ...[`${'a.'.repeat(20)}a`, 'a'.repeat(1501)].map((path): [string, object] => [
    'commit',
    {
      writes: [
        {
          update: { name: 'projects/p/databases/(default)/documents/c/a' },
          updateMask: { fieldPaths: [path] },
        },
      ],
    },
  ]),
  [
    'commit',
    {
      writes: [
        {
          update: {
            name: 'projects/p/databases/(default)/documents/users/a/cart/b',
            fields: { note: { stringValue: 'x'.repeat(300_000) } },
          },
        },
      ],
    },
  ],
])('refuses requests that are too large: %s', async (method, body) => {
  const call = new URL(`/v1/projects/p/databases/(default)/documents:${method}`, address);
  const response = await fetch(call, { method: 'POST', body: JSON.stringify(body) });
  expect(await response.json()).toMatchObject({ error: { status: 'INVALID_ARGUMENT' } });
});

it('removes invisible characters that reverse the digits in a text', async () => {
  const name = 'projects/p/databases/(default)/documents/c/a';
  const write = (text: string) => ({
    writes: [{ update: { name, fields: { text: { stringValue: text } } } }],
  });
  const stored = () => documents.read('c/a')?.fields['text'];

  const { channel, back } = await openChannel('Write', {});
  await back(0);
  await post(channel, 1, write('\u202e12 \u2067Market Road, דרך'));
  await expect.poll(stored).toEqual({ stringValue: '12 Market Road, דרך' });

  const commit = new URL('/v1/projects/p/databases/(default)/documents:commit', address);
  await fetch(commit, { method: 'POST', body: JSON.stringify(write('\u202d34')) });
  expect(stored()).toEqual({ stringValue: '34' });
});

it('sends messages again that the client has not confirmed', async () => {
  const { back } = await openChannel('Write', {});
  const first = pieces(await back(0));
  await first.next();
  const { value: handshake } = await first.next();
  const { value: again } = await pieces(await back(1)).next();
  expect(again).toEqual(handshake);
});

it('refuses requests on a channel from before a restart', async () => {
  const response = await post('Write/channel?SID=old', 5, append(1));
  expect([response.status, await response.text()]).toEqual([400, 'Unknown SID']);
});

it('ends the channel after an invalid message, and ignores the messages that follow', async () => {
  const { channel, back } = await openChannel('Write', {});
  const answers = pieces(await back(0));
  await post(channel, 1, { writes: [{ nonsense: true }] }, append(1));
  let text = '';
  while (!text.includes('error')) text += JSON.stringify((await answers.next()).value);
  expect(text).toContain('"status":"INVALID_ARGUMENT"');
  expect(documents.read('c/a')).toBeUndefined();
});

const DATABASE = 'projects/p/databases/(default)';
const query = (structuredQuery: object) => ({
  query: {
    parent: `${DATABASE}/documents`,
    structuredQuery: { from: [{ collectionId: 'c' }], ...structuredQuery },
  },
});

/** Starts a live query. Returns a function that reads the server's messages until one contains a text. */
async function listen(target: object) {
  const addTarget = { targetId: 2, ...target };
  const { back } = await openChannel('Listen', { database: DATABASE, addTarget });
  const answers = pieces(await back(0));
  return async (text: string) => {
    let all = '';
    while (!all.includes(text)) all += JSON.stringify((await answers.next()).value);
    return all;
  };
}

const set = (id: string, data: Record<string, unknown> = {}) =>
  documents.commit([{ kind: 'set', path: `c/${id}`, fields: encodeFields(data) }], null);

it('handles all messages that arrive before the client opens a request for responses', async () => {
  const message = (removeTarget: number) => ({ database: DATABASE, removeTarget });
  const { channel, back } = await openChannel('Listen', message(0));
  for (const first of [1, 1001]) {
    const messages = Array.from({ length: 1000 }, (_, i) => message(first + i));
    expect((await post(channel, first, ...messages)).status).toBe(200);
  }
  for await (const told of pieces(await back(0)))
    if (JSON.stringify(told).includes('"targetIds":[2000]')) return;
  throw new Error('The last message was lost.');
});

it('sends a long result only as fast as the client reads it, with changes in between', async () => {
  const text = 'x'.repeat(5000);
  for (let n = 0; n < 1000; n++) set(`${n}`, { text });
  const addTarget = { targetId: 2, ...query({}) };
  const { back } = await openChannel('Listen', { database: DATABASE, addTarget });
  const told: string[] = [];
  let last = 0;
  // The server ends a response that has grown long, and the client opens another one.
  const take = async () => {
    for await (const messages of pieces(await back(last))) {
      for (const [number, message] of messages) {
        told.push(JSON.stringify(message));
        last = number;
      }
      if (told.at(-1)!.startsWith('[{"targetChange":{"resumeToken"')) return;
    }
  };
  await take();
  expect(told.length).toBeLessThan(500);
  set('between');
  while (!told.at(-1)!.startsWith('[{"targetChange":{"resumeToken"')) await take();
  const names = told.flatMap((message) => /documents\/c\/(\w+)/.exec(message)?.[1] ?? []);
  expect(new Set(names).size).toBe(1001);
  const place = (part: string) => told.findIndex((message) => message.includes(part));
  expect(place('c/between"')).toBeLessThan(place('"CURRENT"'));
});

it('closes only the channels of clients that never read their messages', async () => {
  const follow = async (id: string) => {
    const addTarget = { targetId: 2, documents: { documents: [`${DATABASE}/documents/c/${id}`] } };
    const { channel, back } = await openChannel('Listen', { database: DATABASE, addTarget });
    const answers = pieces(await back(0));
    while (!JSON.stringify((await answers.next()).value).includes('"CURRENT"'));
    return channel;
  };
  const other = await follow('small');
  const slow = await Promise.all(Array.from({ length: 10 }, () => follow('large')));
  const text = 'x'.repeat(1_000_000);
  for (let n = 0; n < 10; n++) set('large', { n, text });
  await setImmediate();
  endRequestsToFreeMemory();
  const statuses = [other, ...slow].map(async (channel) => (await post(channel, 1)).status);
  expect(await Promise.all(statuses)).toEqual([200, ...slow.map(() => 400)]);
});

it('sends the result of a live query again after all documents were replaced', async () => {
  set('old');
  const seen = await listen(query({}));
  await seen('c/old');
  documents.clear();
  set('new');
  expect(await seen('c/new')).toMatch(/"RESET".*"CURRENT"/);
});

it('does not send the new content of a document that the user may no longer read', async () => {
  set('a', { hidden: false, text: 'open' });
  const [field, value] = [{ fieldPath: 'hidden' }, { booleanValue: false }];
  const inList = await listen(query({ where: { fieldFilter: { field, op: 'EQUAL', value } } }));
  const alone = await listen({ documents: { documents: [`${DATABASE}/documents/c/a`] } });
  await Promise.all([inList('"open"'), alone('"open"')]);
  set('a', { hidden: true, text: 'secret' });
  set('b', { hidden: false });
  const told = await inList('c/b');
  expect(told).toMatch(/"documentRemove":{"document":"[^"]*c\/a"/);
  expect(told).not.toContain('secret');
  expect(await alone('"cause"')).toMatch(/"REMOVE".*"code":7/);
});

it('ends a live query when the user loses the right to it', async () => {
  set('a', { text: 'open' });
  const list = await listen(query({}));
  await list('"open"');
  isBlocked = true;
  set('b', { text: 'secret' });
  const told = await list('"cause"');
  expect(told).toMatch(/"REMOVE".*"code":7/);
  expect(told).not.toContain('secret');
});

it('refuses a query without an index, and names the missing index', async () => {
  const where = { unaryFilter: { op: 'IS_NULL', field: { fieldPath: 'a' } } };
  const seen = await listen(query({ where, orderBy: [{ field: { fieldPath: 'b' } }] }));
  expect(await seen('"cause"')).toMatch(
    /"code":9,"message":"The query requires an index.*firestore.indexes.json/,
  );
});

it('limits how much one person can store in a day, but not how often they overwrite it', async () => {
  const port = firestoreHandler(
    documents,
    access,
    () => null,
    new DailyQuota(100).countWritesTo(documents),
  );
  const commit = `${await startTestServer(port)}/v1/projects/p/databases/(default)/documents:commit`;
  const write = async (id: string) => {
    const update = {
      name: `projects/p/databases/(default)/documents/c/${id}`,
      fields: { text: { stringValue: 'x'.repeat(60) } },
    };
    const body = JSON.stringify({ writes: [{ update }] });
    return (await fetch(commit, { method: 'POST', body })).status;
  };
  const statuses = [];
  for (const id of ['a', 'a', 'a', 'b', 'c']) statuses.push(await write(id));
  expect(statuses).toEqual([200, 200, 200, 200, 400]);
  port.close();
});
