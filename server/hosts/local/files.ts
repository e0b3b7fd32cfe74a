import { randomUUID, timingSafeEqual } from 'node:crypto';
import { type ReadStream, createReadStream, mkdirSync, rmSync } from 'node:fs';
import { appendFile, readFile, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { runInTransaction } from '../../database/file.ts';
import type { Files } from '../../host.ts';
import { createQueue } from '../../queue.ts';
import { isPicturePath } from '../picture-path.ts';
import { ownHostPattern } from './host-names.ts';

export const BUCKET = 'corner-shop.local';

export interface StoredFile {
  path: string;
  /** The file's name on disk. It is never made from the path, which comes from a client. */
  name: string;
  contentType: string;
  size: number;
  /** In milliseconds. */
  created: number;
  /** Anybody who knows the token may read the file. */
  token: string;
  /** Metadata that the client has sent with the file. */
  customMetadata: Record<string, string>;
}

interface SaveOptions extends Partial<Pick<StoredFile, 'customMetadata' | 'token'>> {
  beforeCommit?: () => void;
}

/** Files in a folder, which are found by a table in the database. A file that is replaced gets a new URL. */
export class LocalFiles implements Files {
  private readonly sqlite: DatabaseSync;
  private readonly folder: string;
  /** Folder for uploads that aren't complete yet. */
  readonly uploadFolder: string;
  private readonly origin: string;
  private readonly backupInTurn = createQueue();
  /** Files that were deleted during a backup. They stay on disk until it is done. */
  private deletedMeanwhile?: StoredFile[];

  constructor(sqlite: DatabaseSync, folder: string, origin: string) {
    this.sqlite = sqlite;
    this.folder = folder;
    this.uploadFolder = join(folder, 'arriving');
    this.origin = origin;
    // Delete incomplete uploads, because clients can't continue them after a restart of the server.
    rmSync(this.uploadFolder, { recursive: true, force: true });
    mkdirSync(this.uploadFolder, { recursive: true });
    sqlite.exec(`
      CREATE TABLE IF NOT EXISTS files (
        path TEXT PRIMARY KEY, name TEXT NOT NULL, content_type TEXT NOT NULL, size INTEGER NOT NULL,
        created INTEGER NOT NULL, token TEXT NOT NULL, notes TEXT NOT NULL
      ) WITHOUT ROWID
    `);
  }

  find(path: string): StoredFile | undefined {
    const row = this.sqlite.prepare('SELECT * FROM files WHERE path = ?').get(path);
    return row && fileFrom(row);
  }

  /** Returns all files whose paths start with `prefix`, sorted by path. */
  findAll(prefix: string): StoredFile[] {
    return this.sqlite
      .prepare('SELECT * FROM files WHERE path >= ?1 AND path < ?1 || char(0x10ffff) ORDER BY path')
      .all(prefix)
      .map(fileFrom);
  }

  /** Adds a piece to an incomplete upload. Resolves when the piece is safely on disk. */
  async append(name: string, chunk: Uint8Array): Promise<void> {
    try {
      await appendFile(join(this.uploadFolder, name), chunk, { flush: true });
    } catch (error) {
      await this.discardUpload(name);
      throw error;
    }
  }

  /** Deletes an incomplete upload. */
  async discardUpload(name: string): Promise<void> {
    await rm(join(this.uploadFolder, name), { force: true });
  }

  /**
   * Stores a file, given as its bytes or as the name of a complete upload. `beforeCommit` runs in the same transaction: it stores
   * the event for the triggers, so that no file is stored without its event.
   */
  async store(
    path: string,
    content: Uint8Array | string,
    contentType: string,
    { beforeCommit, customMetadata = {}, token = randomUUID() }: SaveOptions = {},
  ): Promise<StoredFile> {
    const name = typeof content === 'string' ? content : randomUUID();
    if (typeof content !== 'string') await this.append(name, content);
    const storedPath = join(this.folder, name);
    await rename(join(this.uploadFolder, name), storedPath);
    const { size } = await stat(storedPath);
    const replacedFile = this.find(path);
    runInTransaction(this.sqlite, () => {
      this.sqlite
        .prepare('INSERT OR REPLACE INTO files VALUES (?, ?, ?, ?, ?, ?, ?)')
        .run(path, name, contentType, size, Date.now(), token, JSON.stringify(customMetadata));
      beforeCommit?.();
    });
    if (replacedFile) await this.remove(replacedFile);
    return this.find(path)!;
  }

  bytes({ name }: StoredFile): Promise<Buffer> {
    return readFile(join(this.folder, name));
  }

  /** Reads the file only as fast as the data is used. */
  stream({ name }: StoredFile): ReadStream {
    return createReadStream(join(this.folder, name));
  }

  async read(path: string): Promise<{ bytes: Uint8Array; contentType: string } | undefined> {
    const file = this.find(path);
    return file && { bytes: await this.bytes(file), contentType: file.contentType };
  }

  async write(path: string, bytes: Uint8Array, contentType: string): Promise<string> {
    return this.addressOf(await this.store(path, bytes, contentType));
  }

  async getDownloadUrl(path: string): Promise<string | undefined> {
    const file = this.find(path);
    return file && this.addressOf(file);
  }

  isOwnPicture(address: unknown): boolean {
    if (typeof address !== 'string' || address.length > 2000) return false;
    const urlPrefix = new RegExp(`^http://${ownHostPattern(this.origin)}:\\d+/v0/b/${BUCKET}/o/`);
    return urlPrefix.test(address) && isPicturePath(address.replace(urlPrefix, ''));
  }

  async delete(path: string): Promise<void> {
    const file = this.find(path);
    if (!file) return;
    this.sqlite.prepare('DELETE FROM files WHERE path = ?').run(path);
    await this.remove(file);
  }

  async list(prefix: string): Promise<string[]> {
    return this.findAll(prefix).map(({ path }) => path);
  }

  async clear(): Promise<void> {
    for (const path of await this.list('')) await this.delete(path);
  }

  /** Runs a backup, during which all files stay on disk that the database has named. */
  keepFilesDuring<T>(backup: () => Promise<T>): Promise<T> {
    return this.backupInTurn(async () => {
      const deletedFiles = (this.deletedMeanwhile = []);
      try {
        return await backup();
      } finally {
        this.deletedMeanwhile = undefined;
        for (const file of deletedFiles) await this.remove(file);
      }
    });
  }

  /** Returns the URL of a file in the form that the SDK uses. */
  private addressOf({ path, token }: StoredFile): string {
    const address = `/v0/b/${BUCKET}/o/${encodeURIComponent(path)}`;
    return `${this.origin}${address}?alt=media&token=${token}`;
  }

  private async remove(file: StoredFile): Promise<void> {
    if (this.deletedMeanwhile) this.deletedMeanwhile.push(file);
    else await rm(join(this.folder, file.name), { force: true });
  }
}

export function isTokenOf({ token }: StoredFile, requestToken: string | null): boolean {
  const [expectedBytes, actualBytes] = [Buffer.from(token), Buffer.from(requestToken ?? '')];
  return actualBytes.length === expectedBytes.length && timingSafeEqual(actualBytes, expectedBytes);
}

const fileFrom = (row: Record<string, unknown>): StoredFile => ({
  path: row['path'] as string,
  name: row['name'] as string,
  contentType: row['content_type'] as string,
  size: row['size'] as number,
  created: row['created'] as number,
  token: row['token'] as string,
  customMetadata: JSON.parse(row['notes'] as string) as Record<string, string>,
});
