import { expect, it, vi } from 'vitest';
import { TestHost } from '../hosts/local/test-host.ts';
import { DailyQuota } from './daily-quota.ts';
import type { RequestError } from './http.ts';
import { logHandler } from './log.ts';
import { sandboxHandler } from './sandbox.ts';
import { startTestServer } from './test-server.ts';

it("limits how much guests can store by the sandbox's payments and by error reports", async () => {
  const host = new TestHost();
  const allowance = new DailyQuota(1000).countWritesTo(host.documents);
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const handlers = [sandboxHandler(host.sandbox, host.db, allowance), logHandler(allowance)];
  const address = await startTestServer((request, response) => {
    const answer = async () => {
      for (const handle of handlers) if (await handle(request, response)) return;
    };
    answer().catch(({ status }: RequestError) => response.writeHead(status).end());
  });
  const send = async (path: string, body: object, from: string) => {
    const headers = { 'X-Forwarded-For': from };
    const sent = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await fetch(`${address}${path}`, sent)).status;
  };
  const addCard = (from: string) =>
    send('/sandbox/stripe/payment_methods', { number: '4242424242424242' }, from);

  const statuses: number[] = [];
  for (let tries = 0; tries < 20; tries++) statuses.push(await addCard('203.0.113.1'));
  expect(new Set(statuses)).toEqual(new Set([200, 429]));
  expect(await addCard('203.0.113.2')).toBe(200);

  for (let tries = 0; tries < 20; tries++)
    await send('/log/error', { message: 'x'.repeat(300) }, '203.0.113.3');
  expect(printed).toHaveBeenCalledTimes(4);
});
