import { deleteBrowserMemory, readBrowserMemory, writeBrowserMemory } from './browser-memory';

type Purpose = 'push' | 'sign-in';

const keyOf = (purpose: Purpose) => `local-${purpose}-secret`;

/** A text that only this browser knows: on the local server it stands for what a phone's own services would prove. */
export function browserSecret(purpose: Purpose): string {
  const key = keyOf(purpose);
  const secret = readBrowserMemory(key) ?? crypto.getRandomValues(new Uint32Array(8)).join('');
  writeBrowserMemory(key, secret);
  return secret;
}

export function forgetBrowserSecret(purpose: Purpose): void {
  const key = keyOf(purpose);
  deleteBrowserMemory(key);
  // The browser itself tells only the other tabs.
  dispatchEvent(new StorageEvent('storage', { key }));
}

/** Also when another tab forgets it. */
export function onSecretForgotten(purpose: Purpose, then: () => void): void {
  const hear = ({ key, newValue }: StorageEvent) => {
    if (key !== keyOf(purpose) || newValue) return;
    removeEventListener('storage', hear);
    then();
  };
  addEventListener('storage', hear);
}
