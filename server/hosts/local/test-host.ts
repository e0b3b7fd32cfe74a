import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll } from 'vitest';
import { encodeFields } from '../../database/values.ts';
import type { Fields } from '../../db.ts';
import type { WatchedDb } from '../firebase/watched-db.ts';
import { LocalHost } from './host.ts';

const folder = mkdtempSync(join(tmpdir(), 'store-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * An empty store in memory, for tests of functions and triggers:
 *
 *     const host = new TestHost();
 *     await host.db.set('orders/o1', { status: 'Pending' });
 *     await host.waitForTriggers(); // waits for all triggers, and throws if one has failed
 */
export class TestHost extends LocalHost {
  /** Creates another database for the documents. Set if the tests run on Cloud Firestore. */
  static createEmulatedDb?: () => WatchedDb;
  private readonly emulatedDb?: WatchedDb;
  /** What `now()` returns. Change it to let time pass. */
  time = new Date('2026-03-05T06:30:00Z');
  /** What `timeZone` returns. */
  testTimeZone = 'Asia/Kolkata';
  readonly failures: unknown[] = [];
  readonly sqlite: DatabaseSync;

  constructor(content?: Uint8Array) {
    const emulatedDb = TestHost.createEmulatedDb?.();
    const hostFolder = mkdtempSync(join(folder, 'host-'));
    const sqlite = new DatabaseSync(':memory:');
    if (content) sqlite.deserialize(content);
    super(sqlite, hostFolder, 'http://localhost:4300', emulatedDb);
    this.sqlite = sqlite;
    if (!emulatedDb) return;
    this.emulatedDb = emulatedDb;
    emulatedDb.onWrite = (changes, writer) => this.triggerQueue.addWrites(changes, writer);
  }

  /** Returns a new store with the same data, but without files. */
  async copy(): Promise<this> {
    const copy = new (this.constructor as new (content: Uint8Array) => this)(
      this.sqlite.serialize(),
    );
    await copy.emulatedDb?.copyFrom(this.emulatedDb!);
    return copy;
  }

  /** Writes or deletes a complete document as this user, without checking the access rules. */
  async writeAs(uid: string, path: string, data?: Fields): Promise<void> {
    if (this.emulatedDb) return this.emulatedDb.writeAs(uid, path, data);
    const write = data
      ? ({ kind: 'set', path, fields: encodeFields(data) } as const)
      : ({ kind: 'delete', path } as const);
    this.documents.commit([write], { uid, token: {} });
  }

  override get timeZone(): string {
    return this.testTimeZone;
  }

  override now(): Date {
    return this.time;
  }

  override log(error: unknown): void {
    this.failures.push(error);
  }

  async waitForTriggers(): Promise<void> {
    await this.triggerQueue.waitUntilIdle();
    if (this.failures.length) throw this.failures[0];
  }
}
