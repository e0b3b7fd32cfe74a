import { remember, remembered } from './platform/browser-memory';

const key = 'offlineNotice';
const retryAfter = 3000;

/** Shows or hides the notice that there is no connection, in the language of the last start. */
export function showOfflineNotice(isShown: boolean): void {
  const notice = document.getElementById('offline-notice');
  if (!notice) return;
  notice.hidden = !isShown;
  if (isShown) notice.textContent = remembered(key) ?? notice.textContent;
}

/** For the next start, which may have to say so before it can load a language. */
export const keepOfflineNotice = (text: string): void => remember(key, text);

/** When a file can't be fetched without which there is nothing to see. A browser may not ask for it again on this page. */
export function startAgain(): void {
  setTimeout(() => location.reload(), retryAfter);
  showOfflineNotice(true);
}
