import { showNoLine } from './no-line';

const retryAfter = 3000;

/** For what the app can't start without: says that there is no connection, and tries again until there is one. */
export async function onceThere(read: () => Promise<unknown>): Promise<void> {
  for (;;) {
    try {
      await read();
      showNoLine(false);
      return;
    } catch {
      showNoLine(true);
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  }
}
