// The port that hands out the built app.
import type { IncomingMessage, ServerResponse } from 'node:http';
import sirv from 'sirv';

/** How long a browser keeps a file without asking; it asks for all others each time. `firebase.json` says the same. */
const KEPT: [files: RegExp, how: string][] = [
  // The build gives these a new name whenever they change.
  [/^\/[\w-]+-[\w-]{8}\.(js|css)$/, 'public, max-age=31536000, immutable'],
  [/^\/assets\/img\//, 'public, max-age=86400'],
];

export function appHandler(folder: string) {
  const files = sirv(folder, {
    // Looks at the disk each time, so that a new build is there at once.
    dev: true,
    etag: true,
    brotli: true,
    gzip: true,
    extensions: ['html'],
    // The app finds its own pages; only a missing file is missing.
    single: true,
    setHeaders: (response, path) => {
      const kept = KEPT.find(([files]) => files.test(path));
      if (kept) response.setHeader('Cache-Control', kept[1]);
    },
  });
  return (request: IncomingMessage, response: ServerResponse): void => {
    // Another site that shows the app in a frame could lead a person's taps. `firebase.json` says the same.
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
    response.setHeader('X-Content-Type-Options', 'nosniff');
    files(request, response);
  };
}
