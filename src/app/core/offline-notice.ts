const key = 'offlineNotice';

/** Shows or hides the notice that there is no connection, in the language of the last start. */
export function showOfflineNotice(isShown: boolean): void {
  const notice = document.getElementById('offline-notice');
  if (!notice) return;
  notice.hidden = !isShown;
  if (isShown) notice.textContent = localStorage.getItem(key) ?? notice.textContent;
}

/** For the next start, which may have to say so before it can load a language. */
export function keepOfflineNotice(text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    // A phone without room starts all the same.
  }
}
