import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { Requester } from '../../database/access.ts';
import type { KeyValueStore } from '../../database/file.ts';
import type { LocalAccount, LocalAccounts } from './accounts.ts';

const PROJECT = 'corner-shop';

/** How long a token is valid, in seconds. */
export const TOKEN_LIFETIME = 3600;

export class TokenError extends Error {}

/**
 * Creates and checks the signed tokens that say who a user is. The secret for signing is stored, so that a restart signs nobody
 * out.
 */
export class SignInTokens {
  /** The key of the machine's owner. Scripts read it from the data folder; it changes with each start. */
  readonly ownersKey = randomBytes(32).toString('base64url');
  private readonly secret: string;
  private readonly accounts: LocalAccounts;

  constructor(serverState: KeyValueStore, accounts: LocalAccounts) {
    this.accounts = accounts;
    this.secret = serverState.get('secret') ?? randomBytes(32).toString('base64');
    serverState.set('secret', this.secret);
  }

  issue({ uid, phoneNo, email, name, photo, identities }: LocalAccount, provider: string): string {
    const now = Math.floor(Date.now() / 1000);
    const subjectsByProvider = Object.fromEntries(
      identities.map((identity) => [identity.provider, [identity.subject]]),
    );
    const body = [
      { alg: 'HS256', typ: 'JWT' },
      {
        iss: `https://securetoken.google.com/${PROJECT}`,
        aud: PROJECT,
        sub: uid,
        user_id: uid,
        iat: now,
        auth_time: now,
        exp: now + TOKEN_LIFETIME,
        phone_number: phoneNo,
        email,
        name,
        picture: photo,
        firebase: {
          identities: { ...subjectsByProvider, ...(phoneNo && { phone: [phoneNo] }) },
          sign_in_provider: provider,
        },
      },
    ]
      .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
      .join('.');
    return `${body}.${this.sign(body).toString('base64url')}`;
  }

  isOwnerToken(token = ''): boolean {
    return isEqualInConstantTime(Buffer.from(token), Buffer.from(this.ownersKey));
  }

  /** Returns the user of a token, or null for a guest. */
  identify = (token?: string): Requester => {
    if (!token) return null;
    if (this.isOwnerToken(token)) return { uid: '', token: {}, owner: true };
    const end = token.lastIndexOf('.');
    const signature = Buffer.from(token.slice(end + 1), 'base64url');
    if (!isEqualInConstantTime(signature, this.sign(token.slice(0, end))))
      throw new TokenError('INVALID_ID_TOKEN');
    const claims = JSON.parse(
      Buffer.from(token.split('.')[1]!, 'base64url').toString('utf8'),
    ) as Record<string, unknown>;
    if ((claims['exp'] as number) * 1000 < Date.now()) throw new TokenError('TOKEN_EXPIRED');
    const uid = claims['sub'] as string;
    const account = this.accounts.read(uid);
    if (!account) throw new TokenError('USER_NOT_FOUND');
    if (account.disabled) throw new TokenError('USER_DISABLED');
    return { uid, token: claims };
  };

  private sign(text: string): Buffer {
    return createHmac('sha256', this.secret).update(text).digest();
  }
}

/** Compares two secrets. Takes the same time for every wrong one, so that nobody can guess them step by step. */
export const isEqualInConstantTime = (givenSecret: Buffer, expectedSecret: Buffer): boolean =>
  givenSecret.length === expectedSecret.length && timingSafeEqual(givenSecret, expectedSecret);
