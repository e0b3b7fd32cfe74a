import { isConnectionError } from '../network/connection-error';
import { writeBrowserMemory } from '../platform/browser-memory';

// Of `index.html`, which tests don't have.
declare global {
  interface Window {
    showNotice?: (id: 'offline-notice' | 'start-failure', isShown: boolean) => void;
    waitForLine?: () => void;
  }
}

export const showOfflineNotice = (isShown: boolean): void =>
  window.showNotice?.('offline-notice', isShown);

/** For the next start, which may have to say something before it can load a language. */
export function keepStartNotices(texts: Record<string, string>): void {
  for (const label of ['no_line', 'start_failed', 'retry'])
    writeBrowserMemory(`startNotice.${label}`, texts[label] ?? '');
}

/** For a start that can't go on: begins again when something only didn't come; else the person may. */
export function handleStartError(error: unknown): void {
  if (isConnectionError(error)) return window.waitForLine?.();
  console.error(error);
  window.showNotice?.('start-failure', true);
}
