import { beforeEach, expect, it } from 'vitest';
import { CallError, type ServerFunction } from '../calls/function.ts';
import { TestHost } from '../hosts/local/test-host.ts';
import { DailyQuota } from './daily-quota.ts';
import { functionsHandler } from './functions.ts';
import { clientAddressOf } from './http.ts';
import { startTestServer } from './test-server.ts';

const functions: Record<string, ServerFunction> = {
  'shop-echo': async (_, argument, caller) => ({ argument, caller }),
  'shop-nothing': async () => undefined,
  'shop-refuse': async () => {
    throw new CallError('not-found', 'There is no such order.');
  },
  'shop-break': async () => {
    throw new Error('the secret is 42');
  },
  'shop-long': async ({ db }) => {
    for (let n = 0; n < 1_000_000 && !isShortDone; n++) await db.get('c/a');
    return isShortDone;
  },
  'shop-short': async () => (isShortDone = true),
  'search-getSearchKey': async () => ({ key: 'k' }),
  'users-checkUserExistenceByPhone': async () => true,
};

let isShortDone = false;
let host: TestHost;
let address: string;

beforeEach(async () => {
  host = new TestHost();
  const answer = functionsHandler(host, functions, host.tokens.identify, clientAddressOf);
  address = await startTestServer((request, response) => {
    void answer(request, response).then((isDone) => isDone || response.writeHead(404).end());
  });
});

async function call(
  name: string,
  data?: unknown,
  token?: string,
  from?: string,
): Promise<[number, unknown]> {
  const response = await fetch(`${address}/corner-shop/us-central1/${name}`, {
    method: 'POST',
    headers: {
      ...(token && { Authorization: `Bearer ${token}` }),
      ...(from && { 'X-Forwarded-For': from }),
    },
    body: JSON.stringify({ data }),
  });
  const text = await response.text();
  return [response.status, text && JSON.parse(text)];
}

it('calls a function by its name, for the user of the token', async () => {
  await host.accounts.create({ uid: 'meera', phoneNo: '+919000000006' });
  const token = host.tokens.issue(host.accounts.read('meera')!, 'phone');
  expect(await call('shop-echo', { a: 1 }, token)).toEqual([
    200,
    { result: { argument: { a: 1 }, caller: { uid: 'meera', phoneNo: '+919000000006' } } },
  ]);
  expect(await call('shop-echo', 'x')).toEqual([200, { result: { argument: 'x', caller: null } }]);
  expect(await call('shop-nothing')).toEqual([200, { result: null }]);
});

it('responds to a short call while a long one is still running', async () => {
  const long = call('shop-long');
  await host.db.get('c/a');
  await call('shop-short');
  expect(await long).toEqual([200, { result: true }]);
});

it.each([
  ['shop-refuse', 404, { status: 'NOT_FOUND', message: 'There is no such order.' }],
  ['shop-break', 500, { status: 'INTERNAL', message: 'INTERNAL' }],
])('returns the error of %s', async (name, status, error) => {
  expect(await call(name)).toEqual([status, { error }]);
  // Only internal errors are logged.
  expect(host.failures).toHaveLength(status === 500 ? 1 : 0);
});

it('refuses an invalid token and unknown functions', async () => {
  expect(await call('shop-echo', 1, 'a.b.c')).toMatchObject([401, { error: {} }]);
  expect((await call('constructor'))[0]).toBe(404);
  expect((await fetch(`${address}/shop-echo`)).status).toBe(404);
  expect(await (await fetch(`${address}/search-getSearchKey/`)).json()).toEqual({ key: 'k' });
});

it('refuses calls that are too large', async () => {
  const [status, body] = await call('shop-echo', 'x'.repeat(3_000_000));
  expect([status, body]).toMatchObject([400, { error: { status: 'INVALID_ARGUMENT' } }]);
  expect((await call('shop-nothing'))[0]).toBe(200);
});

it('removes invisible characters that change the direction of a text, also in their escaped form', async () => {
  const data = '"\\u202e12 \u2067Road\\\\u202e \\"A\\""';
  const response = await fetch(`${address}/shop-echo`, {
    method: 'POST',
    body: `{"data":${data}}`,
  });
  expect(await response.json()).toMatchObject({ result: { argument: '12 Road\\u202e "A"' } });
});

it.each<[string, (i: number) => string, string]>([
  ['address', () => '9.8.7.6', '9.8.7.7'],
  ['network', (i) => `2001:db8:0:1::${i}`, '2001:db8:0:2::1'],
])('allows 20 checks of phone numbers per minute from one %s', async (_, from, other) => {
  const check = async (address: string) =>
    (await call('users-checkUserExistenceByPhone', '', undefined, address))[0];
  const statuses: number[] = [];
  for (let i = 0; i < 21; i++) statuses.push(await check(from(i)));
  expect(statuses.lastIndexOf(200)).toBe(19);
  expect([statuses[20], await check(other)]).toEqual([429, 200]);
});

it('limits how much functions write for one person in a day', async () => {
  const allowance = new DailyQuota(150).countWritesTo(host.documents);
  let count = 0;
  const write: ServerFunction = ({ db }) => db.set(`notes/${++count}`, { text: 'x'.repeat(100) });
  const answer = functionsHandler(
    host,
    { 'shop-write': write },
    host.tokens.identify,
    clientAddressOf,
    allowance,
  );
  address = await startTestServer((request, response) => void answer(request, response));
  const [meera, rahul] = await Promise.all(
    ['meera', 'rahul'].map(async (uid) => {
      await host.accounts.create({ uid, phoneNo: `+91 ${uid}` });
      return host.tokens.issue(host.accounts.read(uid)!, 'phone');
    }),
  );
  const refusal = { error: { status: 'OUT_OF_RANGE', message: 'Enough for one day.' } };
  const answers = [];
  for (const who of [meera, meera, meera, rahul]) answers.push(await call('shop-write', 1, who));
  // Guests are told apart by their address.
  for (const from of ['203.0.113.1', '203.0.113.1', '203.0.113.1', '203.0.113.2'])
    answers.push(await call('shop-write', 1, undefined, from));
  const taken = [200, { result: null }];
  const each = [taken, taken, [400, refusal], taken];
  expect(answers).toEqual([...each, ...each]);
});
