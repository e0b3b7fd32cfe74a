import { isConnectionError } from './connection-error';
import { showOfflineNotice } from '../start/start-notice';

const retryAfter = 3000;

/** Repeats `read` until there is a connection. For files and data that the app can't do without. */
export async function retryWhileOffline<Answer>(
  read: () => Promise<Answer>,
  whileWaiting = () => {},
): Promise<Answer> {
  for (;;) {
    try {
      return await read();
    } catch (error) {
      // Don't retry after any other error, because it would happen again.
      if (!isConnectionError(error)) throw error;
      whileWaiting();
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  }
}

/**
 * Repeats `read` until there is a connection, and shows the offline notice meanwhile. For data that the first screen can't do
 * without.
 */
export async function loadWithOfflineNotice(read: () => Promise<unknown>): Promise<void> {
  await retryWhileOffline(read, () => showOfflineNotice(true));
  showOfflineNotice(false);
}
