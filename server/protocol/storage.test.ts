import { readdirSync } from 'node:fs';
import { beforeEach, expect, it, vi } from 'vitest';
import type { NewFile } from '../triggers/trigger.ts';
import { TestHost } from '../hosts/local/test-host.ts';
import { FileRules } from '../database/access.ts';
import { DailyQuota } from './daily-quota.ts';
import { storageHandler } from './storage.ts';
import { startTestServer } from './test-server.ts';

const RULES = `service firebase.storage {
  match /b/{bucket}/o {
    match /open/{rest=**} { allow get: if true; allow create: if request.resource.size < 2000000; }
    match /closed/{file} { allow create: if request.resource.contentType == 'text/plain'; }
  }
}`;

let files: string;
let uploaded: NewFile[];
let host: TestHost;
let owner: { headers: Record<string, string> };

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  host = new TestHost();
  owner = { headers: { Authorization: `Firebase ${host.tokens.ownersKey}` } };
  uploaded = [];
  const rules = new FileRules(RULES, () => undefined);
  const port = storageHandler(host.files, rules, host.tokens.identify, (file) =>
    uploaded.push(file),
  );
  files = `${await startTestServer(port)}/v0/b/corner-shop.local/o`;
});

it('limits how much each person can upload in a day', async () => {
  const port = storageHandler(
    host.files,
    new FileRules(RULES, () => undefined),
    host.tokens.identify,
    () => {},
    new DailyQuota(6),
  );
  files = `${await startTestServer(port)}/v0/b/corner-shop.local/o`;
  const token = await tokenOf('meera');
  const statuses = [];
  for (const [name, by] of [['1'], ['2'], ['3', token]] as const)
    statuses.push((await upload(`open/${name}`, 'six by', 'text/plain', by)).status);
  expect(statuses).toEqual([200, 402, 200]);
});

const at = (path: string) => `${files}/${encodeURIComponent(path)}`;

async function tokenOf(uid: string): Promise<string> {
  await host.accounts.create({ uid, phoneNo: '+911' });
  return host.tokens.issue(host.accounts.read(uid)!, 'phone');
}

function upload(path: string, content: string, contentType = 'text/plain', token?: string) {
  const body = [
    '--limit\r\nContent-Type: application/json\r\n\r\n',
    JSON.stringify({ contentType, metadata: { by: 'me' } }),
    `\r\n--limit\r\nContent-Type: ${contentType}\r\n\r\n${content}\r\n--limit--`,
  ].join('');
  return fetch(`${files}?name=${encodeURIComponent(path)}`, {
    method: 'POST',
    headers: {
      'Content-Type': 'multipart/related; boundary=limit',
      ...(token && { Authorization: `Firebase ${token}` }),
    },
    body,
  });
}

it('does not store a file if its event for the triggers cannot be stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  uploaded.push = () => {
    throw new Error('The store is stopped.');
  };
  expect((await upload('closed/a.txt', 'a')).status).toBe(500);
  expect(host.files.find('closed/a.txt')).toBeUndefined();
});

it('stores a file, reports it, and sends it to anybody who has its token', async () => {
  const content = 'a\r\n--lim\r\nä';
  const reply = await upload('closed/a b.txt', content);
  const { downloadTokens, ...facts } = (await reply.json()) as Record<string, unknown>;
  expect(facts).toMatchObject({ name: 'closed/a b.txt', size: '12', metadata: { by: 'me' } });
  expect(uploaded).toEqual([{ path: 'closed/a b.txt', contentType: 'text/plain' }]);

  const download = await fetch(`${at('closed/a b.txt')}?alt=media&token=${String(downloadTokens)}`);
  expect(await download.text()).toBe(content);
  expect(download.headers.get('x-content-type-options')).toBe('nosniff');
  expect((await fetch(`${at('closed/a b.txt')}?alt=media&token=x`)).status).toBe(403);
  expect(await host.files.getDownloadUrl('closed/a b.txt')).toContain(
    `token=${String(downloadTokens)}`,
  );
});

it.each([
  ['image/jpeg', 'inline'],
  ['application/pdf', 'inline'],
  ['video/mp4', 'inline'],
  ['text/html', 'attachment'],
  ['application/xhtml+xml', 'attachment'],
  ['image/svg+xml', 'attachment'],
])('serves %s as %s, and never in a frame', async (type, use) => {
  await upload('open/a', '<form>', type);
  const { headers } = await fetch(`${at('open/a')}?alt=media`);
  expect(headers.get('content-disposition')).toMatch(new RegExp(`^${use};`));
  expect(headers.get('content-security-policy')).toContain("frame-ancestors 'none'");
});

it('joins the pieces of a large file, which are kept on disk', async () => {
  const post = (address: string, command: string, body = '', offset = 0) =>
    fetch(address, {
      method: 'POST',
      headers: { 'X-Goog-Upload-Command': command, 'X-Goog-Upload-Offset': String(offset) },
      body,
    });
  const start = await post(`${files}?name=open/big`, 'start', '{"contentType":"text/plain"}');
  const address = start.headers.get('x-goog-upload-url')!;
  const arriving = () => readdirSync(host.files.uploadFolder);
  await post(address, 'upload', 'abc');
  expect(arriving()).toHaveLength(1);
  expect((await post(address, 'upload', 'abc')).status).toBe(400);
  expect((await post(address, 'query')).headers.get('x-goog-upload-size-received')).toBe('3');
  const end = await post(address, 'upload, finalize', 'def', 3);
  expect(end.headers.get('x-goog-upload-status')).toBe('final');
  expect(await (await fetch(`${at('open/big')}?alt=media`)).text()).toBe('abcdef');
  expect(arriving()).toEqual([]);
});

it("ends only the same user's uploads if there are too many", async () => {
  const token = await tokenOf('meera');
  const begin = async (headers = {}) => {
    const sent = { method: 'POST', headers: { 'X-Goog-Upload-Command': 'start', ...headers } };
    const start = await fetch(`${files}?name=open/big`, { ...sent, body: '{}' });
    return start.headers.get('x-goog-upload-url')!;
  };
  const ask = async (address: string) => {
    const headers = { 'X-Goog-Upload-Command': 'query' };
    return (await fetch(address, { method: 'POST', headers })).status;
  };
  const own = await begin({ Authorization: `Firebase ${token}` });
  const first = await begin();
  for (let more = 0; more < 100; more++) await begin();
  expect([await ask(own), await ask(first)]).toEqual([200, 404]);
});

it.each([
  ['a file that the rules refuse', 'closed/a.html', 'x', 403],
  ['a file that is too large', 'open/a', 'x'.repeat(2_000_000), 403],
  ['an odd path', 'open//a', 'x', 400],
  ['a path with control characters', 'open/a\u0000', 'x', 400],
])('refuses %s and stores nothing', async (_, path, content, status) => {
  const type = path.endsWith('.html') ? 'text/html' : 'text/plain';
  expect((await upload(path, content, type)).status).toBe(status);
  expect(await host.files.list('')).toEqual([]);
});

it('never uses the path as the name on disk', async () => {
  const path = 'open/../../../escaped';
  expect((await upload(path, 'x')).status).toBe(200);
  expect(await host.files.list('')).toEqual([path]);
  const { name } = host.files.find(path)!;
  expect(name).toMatch(/^[0-9a-f-]{36}$/);
  expect((await host.files.read(path))?.bytes.toString()).toBe('x');
});

it('lists and deletes files for users who have the right', async () => {
  for (const name of ['open/1', 'open/2/a', 'open/2/b', 'open/3']) await upload(name, 'x');
  const list = async (more: string) =>
    (await fetch(`${files}?prefix=open/&delimiter=/${more}`, owner)).json();
  expect(await list('&maxResults=2')).toEqual({
    prefixes: ['open/2/'],
    items: [{ name: 'open/1', bucket: 'corner-shop.local' }],
    nextPageToken: 'open/2/',
  });
  expect(await list('&pageToken=open/2/')).toMatchObject({ items: [{ name: 'open/3' }] });

  expect((await fetch(at('open/1'), { method: 'DELETE' })).status).toBe(403);
  expect((await fetch(at('open/1'), { method: 'DELETE', ...owner })).status).toBe(204);
  expect((await fetch(at('open/1'))).status).toBe(404);
  expect(await host.files.list('open/1')).toEqual([]);
});
