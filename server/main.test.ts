import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { openDatabase } from './database/file.ts';
import type { OwnerAccess } from './protocol/owner.ts';

const root = join(import.meta.dirname, '..');
const data = mkdtempSync(join(tmpdir(), 'store-'));
const running = new Set<ChildProcess>();
// Below the range from which the system takes ports for outgoing connections.
const port = 20_000 + Math.floor(Math.random() * 1200) * 10;

afterAll(() => {
  for (const child of running) child.kill('SIGKILL');
  rmSync(data, { recursive: true, force: true });
});

interface Run {
  child: ChildProcess;
  /** Returns everything that the process printed, once that matches `wanted` or the process has ended. */
  said: (wanted?: RegExp) => Promise<string>;
}

function run(script: string, on = port, ...words: string[]): Run {
  const env = { ...process.env, DATA: data, PORT: String(on), STORE_FIXED_CODE: '123456' };
  const child = spawn(process.execPath, [script, ...words], { cwd: root, env });
  running.add(child);
  child.on('exit', () => running.delete(child));
  let text = '';
  const said = (wanted?: RegExp) =>
    new Promise<string>((resolve) => {
      const look = () => wanted?.test(text) && resolve(text);
      child.on('close', () => resolve(text));
      for (const stream of [child.stdout, child.stderr]) stream.on('data', look);
    });
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => (text += part));
  return { child, said };
}

async function startStore(on = port): Promise<ChildProcess> {
  const { child, said } = run('server/main.ts', on);
  expect(await said(/open/)).toContain(`http://localhost:${on}`);
  return child;
}

async function documents(method: string, body: object, on = port): Promise<string> {
  const place = 'v1/projects/corner-shop/databases/(default)/documents';
  const { key } = JSON.parse(readFileSync(join(data, 'owner'), 'utf8')) as OwnerAccess;
  const reply = await fetch(`http://127.0.0.1:${on + 1}/${place}:${method}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}` },
    body: JSON.stringify(body),
  });
  return reply.text();
}
const nameOf = (path: string) => `projects/corner-shop/databases/(default)/documents/${path}`;
const read = (path: string, on = port) => documents('batchGet', { documents: [nameOf(path)] }, on);

// A retry would find the data in use, so the time has to be enough for a busy machine.
const options = { timeout: 180_000, retry: 0 };

it('keeps confirmed writes, and adapts stored URLs to its port', options, async () => {
  const store = await startStore();
  expect(await read('products/tomatoes')).toContain(`http://localhost:${port + 3}/v0/b/`);
  const fields = { text: { stringValue: 'kept' } };
  await documents('commit', { writes: [{ update: { name: nameOf('notes/n'), fields } }] });
  store.kill('SIGKILL');
  await once(store, 'exit');

  const moved = port + 5;
  const again = await startStore(moved);
  expect(await read('notes/n', moved)).toContain('kept');
  const product = await read('products/tomatoes', moved);
  expect(product).toContain(`http://localhost:${moved + 3}/v0/b/`);
  expect(product).not.toContain(`:${port + 3}/`);

  // A backup contains everything up to now, and nothing that is written later.
  const copy = join(data, 'copy');
  expect(await run('scripts/backup.ts', port, copy).said()).toMatch(/^Backup finished/);
  expect(await run('scripts/backup.ts', port, copy).said()).toMatch(/isn't empty/);
  const copied = openDatabase(copy);
  expect(copied.prepare("SELECT data FROM documents WHERE path = 'notes/n'").get()).toMatchObject({
    data: expect.stringContaining('kept'),
  });
  copied.close();
  expect(readdirSync(join(copy, 'files')).length).toBeGreaterThan(10);

  // A request from this machine isn't enough: behind a proxy, every request comes from there.
  const stranger = { method: 'POST', headers: { Authorization: 'Bearer owner' }, body: '{}' };
  expect((await fetch(`http://127.0.0.1:${moved + 4}/owner/reset`, stranger)).status).toBe(403);

  // The scripts find the running server, whatever its port. A second server says why it can't start.
  expect(await run('server/main.ts', 6662).said()).toMatch(/^Browsers don't open port 6665/);
  const second = run('server/main.ts');
  expect(await second.said()).toMatch(/^The data in .* is in use by another server: .*\n$/);
  expect(second.child.exitCode).toBe(1);
  expect(await run('scripts/role.ts', port, '9000000006', 'agent').said()).toMatch(
    /^"agent" is unknown. Choose one of: user, /,
  );
  const slip = run('scripts/settings.ts', port, 'payment/info', 'codPercentag=30');
  expect(await slip.said()).toMatch(/^"codPercentag" is unknown/);
  expect(await run('scripts/role.ts', port, '90000 00006', 'vendor').said()).toMatch(/^Meera now/);
  expect(await read('users/meera', moved)).toContain('"vendor"');
  const rename = async (stringValue: string) => {
    const store = { name: nameOf('settings/store'), fields: { storeName: { stringValue } } };
    const updateMask = { fieldPaths: ['storeName'] };
    await documents('commit', { writes: [{ update: store, updateMask }] }, moved);
  };
  await rename('Hill Grocery');
  expect(await run('scripts/reset.ts').said()).toMatch(/"Hill Grocery": nothing was deleted/);
  expect(await read('notes/n', moved)).toContain('kept');
  await rename('Corner Shop');
  expect(await run('scripts/reset.ts').said()).toBe('The sample store is back.\n');
  expect(await read('users/meera', moved)).toContain('"user"');
  expect(await read('notes/n', moved)).toContain('missing');

  // Requests that arrived before the server is stopped still get their responses.
  const calls = Array.from({ length: 20 }, () =>
    request(`http://127.0.0.1:${moved + 4}/orders-getOrderPaymentDetails`, {
      method: 'POST',
      headers: { Expect: '100-continue', 'Content-Length': 2 },
    }),
  );
  for (const call of calls) call.flushHeaders();
  await Promise.all(calls.map((call) => once(call, 'continue')));
  again.kill('SIGINT');
  const ended = once(again, 'exit');
  // Under npm, Ctrl+C sends the signal more than once.
  setTimeout(() => again.kill('SIGINT'), 20);
  const answers = await Promise.all(
    calls.map(async (call) => ((await once(call.end('{}'), 'response')) as [IncomingMessage])[0]),
  );
  expect(answers.map(({ statusCode }) => statusCode)).toEqual(calls.map(() => 200));
  await ended;
  expect(again.exitCode).toBe(0);
  vi.stubEnv('SAMPLE', 'no');
  const own = run('server/main.ts');
  expect(await own.said()).toMatch(/ already holds the sample store.*\n\n {2}mv /);
  expect(own.child.exitCode).toBe(1);
  expect(await run('scripts/role.ts', port, '9000000006', 'vendor').said()).toMatch(/^Meera now/);
});
