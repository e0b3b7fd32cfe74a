import type { IncomingMessage, ServerResponse } from 'node:http';
import type { LocalPush } from '../hosts/local/push.ts';

/** `GET /push/{token}`: the open answer in which a phone on this machine gets its push notices. */
export const pushAddress =
  (push: LocalPush) =>
  async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    const [, token] = /^\/push\/([\w-]+)$/.exec(request.url ?? '') ?? [];
    if (!token) return false;
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' });
    response.write('retry: 2000\n\n');
    push.listen(token, response);
    return true;
  };
