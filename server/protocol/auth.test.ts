import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestHost } from '../hosts/local/test-host.ts';
import { authHandler } from './auth.ts';
import { startTestServer } from './test-server.ts';

const PHONE = '+919000000006';

let host: TestHost;
let address: string;
let log: ReturnType<typeof vi.spyOn>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  log = vi.spyOn(console, 'log').mockImplementation(() => {});
  host = new TestHost();
  address = await startTestServer(authHandler(host.accounts, host.tokens));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The caller's address, as a proxy reports it. */
let caller = '203.0.113.1';

async function post(path: string, body: string): Promise<Record<string, string>> {
  // Callers may send made-up addresses, which the proxy leaves before the real one.
  const headers = { 'x-forwarded-for': `${Math.random()}, ${caller}` };
  const response = await fetch(`${address}/${path}`, { method: 'POST', body, headers });
  const reply = (await response.json()) as { error?: { message: string } };
  if (reply.error) throw new Error(reply.error.message);
  return reply as Record<string, string>;
}
const call = (name: string, body: object) =>
  post(`identitytoolkit.googleapis.com/v1/accounts:${name}`, JSON.stringify(body));
const renew = (token: string) =>
  post('securetoken.googleapis.com/v1/token', `grant_type=refresh_token&refresh_token=${token}`);

async function askForCode(phoneNumber = PHONE) {
  const { sessionInfo } = await call('sendVerificationCode', { phoneNumber });
  const [line] = log.mock.lastCall as [string];
  return { sessionInfo, code: /: (\d{6}) is/.exec(line)![1]!, line };
}
const signIn = async () => call('signInWithPhoneNumber', await askForCode());

const other = (code: string) => (code === '111111' ? '222222' : '111111');

it('signs in a user with the code from the log, and finds the same account the next time', async () => {
  const first = await signIn();
  expect(log.mock.lastCall![0]).toMatch(/^SMS to \+919000000006: \d{6} is your code$/);
  expect(first['isNewUser']).toBe(true);
  expect(host.tokens.identify(first['idToken'])).toMatchObject({
    uid: first['localId'],
    token: { phone_number: PHONE },
  });
  expect(await signIn()).toMatchObject({ isNewUser: false, localId: first['localId'] });
});

it('accepts a code only once, within five minutes and five tries', async () => {
  const used = await askForCode();
  await call('signInWithPhoneNumber', used);
  await expect(call('signInWithPhoneNumber', used)).rejects.toThrow('SESSION_EXPIRED');

  const guessed = await askForCode();
  for (let i = 0; i < 5; i++) {
    const wrong = { ...guessed, code: other(guessed.code) };
    await expect(call('signInWithPhoneNumber', wrong)).rejects.toThrow('INVALID_CODE');
  }
  await expect(call('signInWithPhoneNumber', guessed)).rejects.toThrow('SESSION_EXPIRED');

  const late = await askForCode();
  vi.setSystemTime(Date.now() + 5 * 60_000 + 1);
  await expect(call('signInWithPhoneNumber', late)).rejects.toThrow('SESSION_EXPIRED');
});

it('sends one caller at most five codes for a number in ten minutes, and twenty in total', async () => {
  for (let i = 0; i < 5; i++) await askForCode();
  await expect(askForCode()).rejects.toThrow('TOO_MANY_ATTEMPTS_TRY_LATER');
  for (let i = 10; i < 25; i++) await askForCode(`+9190000000${i}`);
  await expect(askForCode('+919000000007')).rejects.toThrow('TOO_MANY_ATTEMPTS_TRY_LATER');
  // The number's owner can still sign in from another address.
  caller = '203.0.113.2';
  await signIn();
  caller = '203.0.113.1';
  vi.setSystemTime(Date.now() + 10 * 60_000 + 1);
  await askForCode();
});

it.each(['', '9000000006', '+91 9000', '+91900000000\n6 is'])(
  'sends no code to the invalid number "%s"',
  async (phoneNumber) => {
    await expect(call('sendVerificationCode', { phoneNumber })).rejects.toThrow(
      'INVALID_PHONE_NUMBER',
    );
  },
);

it('signs out a blocked user, who can only sign in again once unblocked', async () => {
  const { localId, idToken, refreshToken } = await signIn();
  expect(await renew(refreshToken!)).toMatchObject({ user_id: localId });
  await host.accounts.disable(localId!);
  expect(() => host.tokens.identify(idToken)).toThrow('USER_DISABLED');
  await expect(renew(refreshToken!)).rejects.toThrow('TOKEN_EXPIRED');
  await expect(signIn()).rejects.toThrow('USER_DISABLED');
  await host.accounts.enable(localId!);
  expect(await signIn()).toMatchObject({ localId });
});

it('accepts only its own tokens, for one hour', async () => {
  const { idToken } = await signIn();
  const [head, body, signature] = idToken!.split('.') as [string, string, string];
  const claims = JSON.parse(Buffer.from(body, 'base64url').toString()) as object;
  const encoded = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
  const forged = encoded({ ...claims, sub: 'anita' });
  for (const token of [
    `${head}.${forged}.${signature}`,
    `${encoded({ alg: 'none' })}.${forged}.`,
    'nonsense',
    '..',
  ]) {
    expect(() => host.tokens.identify(token), token).toThrow('INVALID_ID_TOKEN');
  }
  vi.setSystemTime(Date.now() + 3_601_000);
  expect(() => host.tokens.identify(idToken)).toThrow('TOKEN_EXPIRED');
});

it('creates different accounts for the same id at two providers', async () => {
  const ann = { sub: 'g1'.repeat(16), email: 'ann@example.com', name: 'Ann' };
  const signInWith = (providerId: string, person = ann) => {
    const token = { id_token: JSON.stringify(person), providerId };
    return call('signInWithIdp', { postBody: String(new URLSearchParams(token)) });
  };
  await expect(signInWith('google.com')).rejects.toThrow('OPERATION_NOT_ALLOWED');
  caller = '127.0.0.1';
  const google = await signInWith('google.com');
  expect(google).toMatchObject({ isNewUser: true, email: 'ann@example.com', displayName: 'Ann' });
  expect(await signInWith('google.com')).toMatchObject({ localId: google['localId'] });
  expect((await signInWith('facebook.com'))['localId']).not.toBe(google['localId']);
  // Nobody has confirmed the token, so `sub` must be something that others can't guess.
  const guessed = signInWith('google.com', { ...ann, sub: 'google9000000006' });
  await expect(guessed).rejects.toThrow('INVALID_IDP_RESPONSE');
});
