import type { Messaging } from 'firebase-admin/messaging';
import type { Push } from '../../host.ts';

/** The maximum number of phones that can be notified with one request. */
const MAX_PHONES = 500;

/** Error codes for a token that no longer belongs to a phone. */
const INVALID_TOKEN_CODES = [
  'messaging/registration-token-not-registered',
  'messaging/invalid-registration-token',
];

export class FirebasePush implements Push {
  private readonly messaging: Messaging;

  constructor(messaging: Messaging) {
    this.messaging = messaging;
  }

  async send(
    tokens: string[],
    { title, body, data }: Parameters<Push['send']>[1],
  ): Promise<string[]> {
    const gone: string[] = [];
    for (let from = 0; from < tokens.length; from += MAX_PHONES) {
      const some = tokens.slice(from, from + MAX_PHONES);
      const { responses } = await this.messaging.sendEachForMulticast({
        tokens: some,
        notification: { title, body },
        data,
        // Without this, iPhones make no sound.
        apns: { payload: { aps: { sound: 'default' } } },
      });
      gone.push(
        ...some.filter((_, at) => INVALID_TOKEN_CODES.includes(responses[at]?.error?.code ?? '')),
      );
    }
    return gone;
  }
}
