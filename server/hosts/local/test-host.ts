import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll } from 'vitest';
import { LocalHost } from './host.ts';

const folder = mkdtempSync(join(tmpdir(), 'store-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * An empty store in memory, for the tests of functions and steps:
 *
 *     const host = new TestHost();
 *     await host.db.set('orders/o1', { status: 'Pending' });
 *     await host.settled();      // all steps have run; throws when one of them failed
 */
export class TestHost extends LocalHost {
  /** What `now()` answers; set it to let time pass. */
  time = new Date('2026-03-05T06:30:00Z');
  readonly failures: unknown[] = [];

  constructor() {
    super(new DatabaseSync(':memory:'), folder, 'http://localhost:4300');
  }

  override now(): Date {
    return this.time;
  }

  override log(error: unknown): void {
    this.failures.push(error);
  }

  async settled(): Promise<void> {
    await this.background.settled();
    if (this.failures.length) throw this.failures[0];
  }
}
