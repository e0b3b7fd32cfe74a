import {
  type Auth,
  type AuthCredential,
  FacebookAuthProvider,
  GoogleAuthProvider,
  OAuthProvider,
  RecaptchaVerifier,
  signInWithPhoneNumber,
} from 'firebase/auth';
import { inPhoneApp } from './app';
import { browserSecret } from './secret';

export type SocialProvider = 'facebook' | 'google' | 'apple';

/** What a provider tells about a person. The name comes from Apple only, and only at the first time. */
export interface SocialAccount {
  credential: AuthCredential;
  name?: string;
}

// The module, not the plugin itself: a plugin answers every name, `then` too, and can't be awaited.
const phonePlugin = () => import('@capacitor-firebase/authentication');

/** Sends a one-time code and answers the id that belongs to it. */
export function sendCode(auth: Auth, phoneNumber: string): Promise<string> {
  return inPhoneApp() ? sendFromPhone(phoneNumber) : sendFromBrowser(auth, phoneNumber);
}

async function sendFromPhone(phoneNumber: string): Promise<string> {
  const { FirebaseAuthentication: plugin } = await phonePlugin();
  let sent = (_verificationId: string) => {};
  let failed = (_error: Error) => {};
  const answer = new Promise<string>((resolve, reject) => {
    sent = resolve;
    failed = reject;
  });
  const listeners = await Promise.all([
    plugin.addListener('phoneCodeSent', ({ verificationId }) => sent(verificationId)),
    plugin.addListener('phoneVerificationFailed', ({ message }) => failed(coded(message))),
  ]);
  try {
    const request = plugin.signInWithPhoneNumber({ phoneNumber, timeout: 0, skipNativeAuth: true });
    return (await Promise.all([answer, request]))[0];
  } finally {
    for (const listener of listeners) void listener.remove();
  }
}

/** The phone's own service tells its reasons in words only. */
function coded(message: string): Error {
  const code = /unusual activity|too many/i.test(message)
    ? 'auth/too-many-requests'
    : 'auth/internal-error';
  return Object.assign(new Error(message), { code });
}

async function sendFromBrowser(auth: Auth, phoneNumber: string): Promise<string> {
  const box = document.body.appendChild(document.createElement('div'));
  const verifier = new RecaptchaVerifier(auth, box, { size: 'invisible' });
  try {
    return (await signInWithPhoneNumber(auth, phoneNumber, verifier)).verificationId;
  } finally {
    verifier.clear();
    box.remove();
  }
}

/** Asks the provider who the person is. Fails when the person breaks it off. */
export async function signInWithProvider(
  provider: SocialProvider,
  phoneNo: string,
): Promise<SocialAccount> {
  if (!inPhoneApp()) return { credential: pretended(provider, phoneNo) };
  const { FirebaseAuthentication: plugin } = await phonePlugin();
  const options = { skipNativeAuth: true };
  if (provider === 'facebook') {
    const { credential } = await plugin.signInWithFacebook({ ...options, scopes: ['email'] });
    return { credential: FacebookAuthProvider.credential(credential?.accessToken ?? '') };
  }
  if (provider === 'google') {
    const { credential } = await plugin.signInWithGoogle(options);
    const { idToken = null, accessToken } = credential ?? {};
    return { credential: GoogleAuthProvider.credential(idToken, accessToken) };
  }
  const { credential, user } = await plugin.signInWithApple(options);
  const { idToken, nonce } = credential ?? {};
  return {
    credential: new OAuthProvider('apple.com').credential({ idToken, rawNonce: nonce }),
    name: user?.displayName ?? undefined,
  };
}

/** A browser has no provider's app. The local server takes this in place of a token; hosted services refuse it. */
function pretended(provider: SocialProvider, phoneNo: string): AuthCredential {
  const token = JSON.stringify({ sub: `${provider}${phoneNo} ${browserSecret('sign-in')}` });
  if (provider === 'facebook') return FacebookAuthProvider.credential(token);
  if (provider === 'google') return GoogleAuthProvider.credential(token);
  return new OAuthProvider('apple.com').credential({ idToken: token });
}

/** The phone's own services keep a person too. */
export async function signOutOfPhone(): Promise<void> {
  if (!inPhoneApp()) return;
  const { FirebaseAuthentication } = await phonePlugin();
  await FirebaseAuthentication.signOut();
}
