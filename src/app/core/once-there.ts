import { showOfflineNotice } from './offline-notice';

const retryAfter = 3000;

/** For what the app can't start without: says that there is no connection, and tries again until there is one. */
export async function onceThere(read: () => Promise<unknown>): Promise<void> {
  for (;;) {
    try {
      await read();
      showOfflineNotice(false);
      return;
    } catch {
      showOfflineNotice(true);
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  }
}
