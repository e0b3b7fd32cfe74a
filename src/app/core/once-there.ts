const retryAfter = 3000;

/** For what the app can't start without: says that there is no connection, and tries again until there is one. */
export async function onceThere(read: () => Promise<unknown>): Promise<void> {
  const notice = document.getElementById('no-line');
  for (;;) {
    try {
      await read();
      if (notice) notice.hidden = true;
      return;
    } catch {
      if (notice) notice.hidden = false;
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  }
}
