// Imitates Cloud Storage for the admin SDK, using the local server's files. The emulators' package has no emulator for it.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { RequestError, readBytes, readText, send } from '../../protocol/http.ts';
import { splitUpload } from '../../protocol/storage.ts';
import type { NewFile } from '../../triggers/trigger.ts';
import { createQueue } from '../../queue.ts';
import { TOKENS_FIELD } from '../firebase/files.ts';
import type { LocalFiles, StoredFile } from '../local/files.ts';

export function bucketHandler(files: LocalFiles, onUpload: (file: NewFile) => void) {
  const describeFile = async (file: StoredFile) => ({
    name: file.path,
    contentType: file.contentType,
    size: String(file.size),
    generation: String(file.created),
    crc32c: crc32c(await files.bytes(file)),
    metadata: { [TOKENS_FIELD]: file.token },
  });

  let settings: { cors?: unknown[] } = {};

  async function store(
    path: string,
    expectedGeneration: string | null,
    body: Buffer,
    type?: string,
  ) {
    if (Number(expectedGeneration) !== (files.find(path)?.created ?? 0))
      throw new RequestError(412, 'Changed.');
    const { description, bytes } = splitUpload(body, type);
    const { contentType = '', metadata = {} } = description;
    const file = await files.store(path, bytes, contentType, { token: metadata[TOKENS_FIELD] });
    onUpload({ path, contentType });
    return describeFile(file);
  }

  /** Handles one upload at a time, so that each sees the result of the one before. */
  const inTurn = createQueue();

  async function answer(
    request: IncomingMessage,
    name: string | undefined,
    query: URLSearchParams,
  ) {
    if (request.url!.startsWith('/upload/')) {
      const body = await readBytes(request);
      return inTurn(() =>
        store(
          query.get('name')!,
          query.get('ifGenerationMatch'),
          body,
          request.headers['content-type'],
        ),
      );
    }
    if (!name) {
      const paths = await files.list(query.get('prefix') ?? '');
      return { items: paths.map((path) => ({ name: path })) };
    }
    const file = files.find(decodeURIComponent(name));
    if (!file) throw new RequestError(404, 'No such object.');
    if (request.method === 'DELETE') return files.delete(file.path);
    return query.get('alt') === 'media' ? files.bytes(file) : describeFile(file);
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://bucket');
    if (/^(\/storage\/v1)?\/b\/[^/]+$/.test(pathname)) {
      if (request.method === 'PATCH') settings = JSON.parse(await readText(request)) as object;
      send(response, 200, settings);
      return true;
    }
    // Like a real bucket, don't let pages of other origins read files before the CORS settings allow it.
    if (!settings.cors && searchParams.get('alt') === 'media') delete request.headers.origin;
    const match = /^(?:\/upload\/storage\/v1)?\/b\/[^/]+\/o(?:\/(.+))?$/.exec(pathname);
    if (!match) return false;
    try {
      const result = await answer(request, match[1], searchParams);
      if (result instanceof Buffer) response.end(result);
      else send(response, result ? 200 : 204, result);
    } catch (error) {
      if (!(error instanceof RequestError)) throw error;
      const { status: code, message } = error;
      send(response, code, { error: { code, message } });
    }
    return true;
  };
}

/** Returns the checksum of a file. The SDK compares it with its own after an upload. */
function crc32c(bytes: Uint8Array): string {
  let sum = ~0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0x82f63b78 : sum >>> 1;
  }
  const checksum = Buffer.alloc(4);
  checksum.writeInt32BE(~sum);
  return checksum.toString('base64');
}
