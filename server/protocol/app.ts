// The port that hands out the built app.
import { statSync } from 'node:fs';
import { readFile, readdir } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, relative, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};
const COMPRESSIBLE = /text|json|svg|wasm/;

/** The build gives these a new name whenever they change. */
const HASHED = /^\/[\w-]+-[\w-]{8}\.(js|css)$/;

type Encoding = 'br' | 'gzip' | 'identity';

const encoders: Record<Encoding, (bytes: Buffer) => Promise<Buffer>> = {
  br: (bytes) =>
    promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: (bytes) => promisify(gzip)(bytes),
  identity: async (bytes) => bytes,
};

/** One build of the app. Only what is listed at its start is ever read. */
class Build {
  readonly time: number;
  private readonly places = new Map<string, string>();
  private readonly contents = new Map<string, Promise<Buffer>>();

  constructor(time: number, folder: string, files: string[]) {
    this.time = time;
    for (const file of files) {
      this.places.set(`/${relative(folder, file).split(sep).join('/')}`, file);
    }
  }

  has(path: string): boolean {
    return this.places.has(path);
  }

  /** Read and compressed at the first request, then kept. */
  content(path: string, encoding: Encoding): Promise<Buffer> {
    const key = `${encoding} ${path}`;
    let content = this.contents.get(key);
    if (!content) {
      content = readFile(this.places.get(path)!).then(encoders[encoding]);
      content.catch(() => this.contents.delete(key));
      this.contents.set(key, content);
    }
    return content;
  }
}

export function app(folder: string) {
  const index = '/index.html';
  let build: Promise<Build> | undefined;
  let builtAt = 0;

  function newestBuild(): Promise<Build> {
    const time = statSync(join(folder, index)).mtimeMs;
    if (!build || time !== builtAt) {
      builtAt = time;
      build = readdir(folder, { recursive: true, withFileTypes: true }).then((entries) => {
        const files = entries.filter((entry) => entry.isFile());
        return new Build(
          time,
          folder,
          files.map((file) => join(file.parentPath, file.name)),
        );
      });
    }
    return build;
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      return void response.writeHead(405).end();
    }
    const current = await newestBuild();
    let path = decodeURIComponent(request.url?.split('?')[0] ?? '/');
    if (!current.has(path)) {
      // The app finds its own pages; only a missing file is missing.
      if (path.startsWith('/assets/') || TYPES[extname(path)]) {
        return void response.writeHead(404).end('There is no such file.');
      }
      path = index;
    }
    const type = TYPES[extname(path)] ?? 'application/octet-stream';
    const accepted = String(request.headers['accept-encoding'] ?? '');
    const encoding: Encoding = !COMPRESSIBLE.test(type)
      ? 'identity'
      : /\bbr\b/.test(accepted)
        ? 'br'
        : /\bgzip\b/.test(accepted)
          ? 'gzip'
          : 'identity';
    const etag = `"${current.time.toString(36)}-${encoding}"`;
    const isHashed = HASHED.test(path);
    const headers = {
      'Cache-Control': isHashed ? 'public, max-age=31536000, immutable' : 'no-cache',
      ETag: etag,
      Vary: 'Accept-Encoding',
      'X-Content-Type-Options': 'nosniff',
    };
    if (request.headers['if-none-match'] === etag) {
      return void response.writeHead(304, headers).end();
    }
    const content = await current.content(path, encoding);
    response.writeHead(200, {
      ...headers,
      'Content-Type': type,
      'Content-Length': content.length,
      ...(encoding !== 'identity' && { 'Content-Encoding': encoding }),
    });
    response.end(request.method === 'HEAD' ? undefined : content);
  }

  return (request: IncomingMessage, response: ServerResponse): void => {
    answer(request, response).catch((error: unknown) => {
      const isBadAddress = error instanceof URIError;
      if (!isBadAddress) console.error('The app could not be sent:', error);
      response.writeHead(isBadAddress ? 400 : 500).end();
    });
  };
}
