import { createHash } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { Push } from '../../host.ts';

/** Tokens stand in people's records, where others can read them: they don't tell the secret by which a phone listens. */
export const pushTokenOf = (secret: string): string =>
  `local-${createHash('sha256').update(secret).digest('hex')}`;

type Notice = Parameters<Push['send']>[1];

/** Push notices for phones on this machine: each keeps an answer of the server open, and the notices are written to it. */
export class LocalPush implements Push {
  private readonly phones = new Map<string, ServerResponse>();

  listen(token: string, answer: ServerResponse): void {
    // A client that connects anew has given up its earlier answer.
    this.phones.get(token)?.end();
    this.phones.set(token, answer);
    answer.on('close', () => {
      if (this.phones.get(token) === answer) this.phones.delete(token);
    });
  }

  close(): void {
    for (const answer of this.phones.values()) answer.end();
  }

  /** A phone that isn't listening may come back, so its token stays good. */
  async send(tokens: string[], notice: Notice): Promise<string[]> {
    const known = tokens.filter((token) => token.startsWith('local-'));
    for (const token of known) {
      const phone = this.phones.get(token);
      if (phone) phone.write(`data: ${JSON.stringify(notice)}\n\n`);
      else console.log(`Notice for a phone that is off: ${notice.title}: ${notice.body}`);
    }
    return tokens.filter((token) => !known.includes(token));
  }
}
