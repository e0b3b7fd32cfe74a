import { isConnectionError } from './connection-error';
import { showOfflineNotice } from '../start/start-notice';

const retryAfter = 3000;

/** For what nothing works without: a connection that breaks just then is waited for. */
export async function retryWhileOffline<Answer>(
  read: () => Promise<Answer>,
  whileWaiting = () => {},
): Promise<Answer> {
  for (;;) {
    try {
      return await read();
    } catch (error) {
      // It would fail for ever.
      if (!isConnectionError(error)) throw error;
      whileWaiting();
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  }
}

/** For what there is nothing to see without: says that there is no connection until there is one. */
export async function loadWithOfflineNotice(read: () => Promise<unknown>): Promise<void> {
  await retryWhileOffline(read, () => showOfflineNotice(true));
  showOfflineNotice(false);
}
