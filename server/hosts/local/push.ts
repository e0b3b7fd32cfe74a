import { createHash } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { Push } from '../../host.ts';

/**
 * Returns the token for sending notifications to a phone. Others can read it in the user's record, so it doesn't reveal the
 * secret with which the phone listens.
 */
export const pushTokenOf = (secret: string): string =>
  `local-${createHash('sha256').update(secret).digest('hex')}`;

type PushNotification = Parameters<Push['send']>[1];

/** Sends notifications without an outside service: each phone keeps a response of the server open, and receives them on it. */
export class LocalPush implements Push {
  private readonly phones = new Map<string, ServerResponse>();

  listen(token: string, response: ServerResponse): void {
    // A client that connects again no longer reads its earlier response.
    this.phones.get(token)?.end();
    this.phones.set(token, response);
    response.on('close', () => {
      if (this.phones.get(token) === response) this.phones.delete(token);
    });
  }

  close(): void {
    for (const response of this.phones.values()) response.end();
  }

  /** Returns the tokens that are invalid. Phones that aren't connected may come back, so their tokens stay valid. */
  async send(tokens: string[], notification: PushNotification): Promise<string[]> {
    const localTokens = tokens.filter((token) => token.startsWith('local-'));
    for (const token of localTokens) {
      const phone = this.phones.get(token);
      if (phone) phone.write(`data: ${JSON.stringify(notification)}\n\n`);
      else
        console.log(
          `Notification for a phone that is off: ${notification.title}: ${notification.body}`,
        );
    }
    return tokens.filter((token) => !localTokens.includes(token));
  }
}
