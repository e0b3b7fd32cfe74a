import { deleteBrowserMemory, readBrowserMemory, writeBrowserMemory } from './browser-memory';

type Purpose = 'push' | 'sign-in';

const storageKeyOf = (purpose: Purpose) => `local-${purpose}-secret`;

/**
 * Returns a random secret that is stored in this browser. The local server accepts it for push notifications and social sign-in,
 * where a real phone has its own credentials.
 */
export function getBrowserSecret(purpose: Purpose): string {
  const key = storageKeyOf(purpose);
  const secret = readBrowserMemory(key) ?? crypto.getRandomValues(new Uint32Array(8)).join('');
  writeBrowserMemory(key, secret);
  return secret;
}

export function forgetBrowserSecret(purpose: Purpose): void {
  const key = storageKeyOf(purpose);
  deleteBrowserMemory(key);
  // Notify this tab, too, because the browser sends this event only to other tabs.
  dispatchEvent(new StorageEvent('storage', { key }));
}

/** Calls `onForgotten` when this tab or another one forgets the secret. */
export function onSecretForgotten(purpose: Purpose, onForgotten: () => void): void {
  const onChange = ({ key, newValue }: StorageEvent) => {
    if (key !== storageKeyOf(purpose) || newValue) return;
    removeEventListener('storage', onChange);
    onForgotten();
  };
  addEventListener('storage', onChange);
}
