import { isConnectionError } from '../network/connection-error';
import { writeBrowserMemory } from '../platform/browser-memory';

// Defined in `index.html`, which tests don't have.
declare global {
  interface Window {
    showNotice?: (id: 'offline-notice' | 'start-failure', isShown: boolean) => void;
    waitForLine?: () => void;
  }
}

export const showOfflineNotice = (isShown: boolean): void =>
  window.showNotice?.('offline-notice', isShown);

/** Stores the messages of a failed start in the current language. The next start may need them before it can load a language. */
export function saveStartNotices(texts: Record<string, string>): void {
  for (const label of ['no_line', 'start_failed', 'retry'])
    writeBrowserMemory(`startNotice.${label}`, texts[label] ?? '');
}

/**
 * Handles an error that stops the start. Without a connection, the app starts again by itself; after any other error, the user
 * can try again.
 */
export function handleStartError(error: unknown): void {
  if (isConnectionError(error)) return window.waitForLine?.();
  console.error(error);
  window.showNotice?.('start-failure', true);
}
