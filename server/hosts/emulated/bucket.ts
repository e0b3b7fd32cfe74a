// Imitates Cloud Storage for the admin SDK, using the local server's files. The emulators' package has no emulator for it.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { RequestError, readBytes, readText, send } from '../../protocol/http.ts';
import { splitUpload } from '../../protocol/storage.ts';
import type { NewFile } from '../../triggers/trigger.ts';
import { createQueue } from '../../queue.ts';
import { TOKENS_FIELD } from '../firebase/files.ts';
import type { LocalFiles, StoredFile } from '../local/files.ts';

export function bucketHandler(files: LocalFiles, uploaded: (file: NewFile) => void) {
  const described = async (file: StoredFile) => ({
    name: file.path,
    contentType: file.contentType,
    size: String(file.size),
    generation: String(file.created),
    crc32c: crc32c(await files.bytes(file)),
    metadata: { [TOKENS_FIELD]: file.token },
  });

  let settings: { cors?: unknown[] } = {};

  async function store(path: string, seen: string | null, body: Buffer, type?: string) {
    if (Number(seen) !== (files.find(path)?.created ?? 0)) throw new RequestError(412, 'Changed.');
    const { description, bytes } = splitUpload(body, type);
    const { contentType = '', metadata = {} } = description;
    const file = await files.store(path, bytes, contentType, { token: metadata[TOKENS_FIELD] });
    uploaded({ path, contentType });
    return described(file);
  }

  /** Handles one upload at a time, so that each sees the result of the one before. */
  const inTurn = createQueue();

  async function answer(
    request: IncomingMessage,
    name: string | undefined,
    asked: URLSearchParams,
  ) {
    if (request.url!.startsWith('/upload/')) {
      const body = await readBytes(request);
      return inTurn(() =>
        store(
          asked.get('name')!,
          asked.get('ifGenerationMatch'),
          body,
          request.headers['content-type'],
        ),
      );
    }
    if (!name) {
      const paths = await files.list(asked.get('prefix') ?? '');
      return { items: paths.map((path) => ({ name: path })) };
    }
    const file = files.find(decodeURIComponent(name));
    if (!file) throw new RequestError(404, 'No such object.');
    if (request.method === 'DELETE') return files.delete(file.path);
    return asked.get('alt') === 'media' ? files.bytes(file) : described(file);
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
    const found = /^(?:\/upload\/storage\/v1)?\/b\/[^/]+\/o(?:\/(.+))?$/.exec(pathname);
    if (!found) return false;
    try {
      const reply = await answer(request, found[1], searchParams);
      if (reply instanceof Buffer) response.end(reply);
      else send(response, reply ? 200 : 204, reply);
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
  const answer = Buffer.alloc(4);
  answer.writeInt32BE(~sum);
  return answer.toString('base64');
}
