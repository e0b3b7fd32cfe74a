import type { IncomingMessage, ServerResponse } from 'node:http';
import { type LocalPush, pushTokenOf } from '../hosts/local/push.ts';
import { send } from './http.ts';

/**
 * `GET /push/{secret}`: an open response on which a phone receives its notifications. `GET /push/{secret}/token`: returns the
 * token with which others can notify that phone.
 */
export const pushHandler =
  (push: LocalPush) =>
  async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    const [, secret, wantsToken] = /^\/push\/(\w+)(\/token)?$/.exec(request.url ?? '') ?? [];
    if (!secret) return false;
    const token = pushTokenOf(secret);
    if (wantsToken) {
      send(response, 200, token);
      return true;
    }
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' });
    response.write('retry: 2000\n\n');
    push.listen(token, response);
    return true;
  };
