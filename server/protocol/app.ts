// The port that hands out the built app.
import type { IncomingMessage, ServerResponse } from 'node:http';
import sirv from 'sirv';

/** The build gives these a new name whenever they change. */
const HASHED = /^\/[\w-]+-[\w-]{8}\.(js|css)$/;

export function app(folder: string) {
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
      if (HASHED.test(path)) {
        response.setHeader('Cache-Control', 'public, max-age=31536000, immutable');
      }
    },
  });
  return (request: IncomingMessage, response: ServerResponse): void => {
    // Another site that shows the app in a frame could lead a person's taps. `firebase.json` says the same.
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
    response.setHeader('X-Content-Type-Options', 'nosniff');
    files(request, response);
  };
}
