import { spawnSync } from 'node:child_process';

// The headless shell draws no window of its own, which saves a third of the tests' time.
const find =
  'command -v chromium-headless-shell || command -v chromium || command -v google-chrome';

/** The path of the machine's Chromium, or an empty text. */
export const chromium = () =>
  process.env.CHROMIUM ?? spawnSync(find, { shell: true, encoding: 'utf8' }).stdout.trim();
