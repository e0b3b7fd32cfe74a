// The port that serves the files of the built app.
import type { IncomingMessage, ServerResponse } from 'node:http';
import sirv from 'sirv';

/** How long browsers may use some files from their cache without asking the server. `firebase.json` must agree. */
const CACHE_HEADERS: [files: RegExp, how: string][] = [
  // The build renames these files whenever they change.
  [/^\/[\w-]+-[\w-]{8}\.(js|css)$/, 'public, max-age=31536000, immutable'],
  [/^\/assets\/img\//, 'public, max-age=86400'],
];

export function appHandler(folder: string) {
  const files = sirv(folder, {
    // Reads the folder on each request, so that a new build is served at once.
    dev: true,
    etag: true,
    brotli: true,
    gzip: true,
    extensions: ['html'],
    // All URLs without a file extension get the start page, because the app has its own router.
    single: true,
    setHeaders: (response, path) => {
      const cacheHeader = CACHE_HEADERS.find(([files]) => files.test(path));
      if (cacheHeader) response.setHeader('Cache-Control', cacheHeader[1]);
    },
  });
  return (request: IncomingMessage, response: ServerResponse): void => {
    // No other site may show the app in a frame, where it could trick users into tapping buttons. `firebase.json` must say the
    // same.
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
    response.setHeader('X-Content-Type-Options', 'nosniff');
    files(request, response);
  };
}
