import type { Fields } from '../db.ts';
import type { Host, Search } from '../host.ts';
import { forEachLoggingErrors } from '../people.ts';
import { recordsOf, type SearchRecord } from '../search-record.ts';
import { algolia } from './algolia.ts';
import type { Keys } from './keys.ts';
import { typesense } from './typesense.ts';

/** A search engine that clients ask themselves: the store only tells it of its products. */
export interface Engine extends Search {
  /** Makes the index. */
  prepare(): Promise<void>;
  /** Where and how clients ask it: fields of `settings/environment`. */
  forPhones: Fields;
}

/** So many records go into one message. */
const BATCH = 500;

/** The engines whose keys the store has: one, both or none. */
export class Engines implements Search {
  private readonly keys: Keys;
  private readonly project: string;

  constructor(keys: Keys, project: string) {
    this.keys = keys;
    this.project = project;
  }

  async save(records: SearchRecord[]): Promise<void> {
    await Promise.all((await this.all()).map((engine) => engine.save(records)));
  }

  async remove(objectID: string): Promise<void> {
    await Promise.all((await this.all()).map((engine) => engine.remove(objectID)));
  }

  async searchKey(uid: string): Promise<string> {
    const [engine] = await this.all();
    if (!engine) throw new Error('The store has no search engine: see secrets/services.');
    return engine.searchKey(uid);
  }

  /** Tells the engines of all products, and then the clients of the engines. False when there are none. */
  async fill(host: Host): Promise<boolean> {
    const engines = await this.all();
    if (engines.length === 0) return false;
    for (const engine of engines) await engine.prepare();
    const records = await recordsOf(host.db, await host.db.query('products'));
    for (let start = 0; start < records.length; start += BATCH) {
      const batch = records.slice(start, start + BATCH);
      // One that an engine refuses is logged, and not kept from the others.
      await this.save(batch).catch(() =>
        forEachLoggingErrors(batch, host, (record) => this.save([record])),
      );
    }
    // The store may have had another one.
    const none: Fields = { ALGOLIA_APP_ID: '', useTypesense: false };
    const forPhones = Object.assign(none, ...engines.map((engine) => engine.forPhones)) as Fields;
    await host.db.set('settings/environment', forPhones, { merge: true });
    return true;
  }

  private async all(): Promise<Engine[]> {
    const { algolia: one, typesense: other } = await this.keys();
    return [
      ...(one?.appId && one.adminKey && one.searchKey ? [algolia(one, this.project)] : []),
      ...(other?.address && other.adminKey && other.searchKey
        ? [typesense(other, this.project)]
        : []),
    ];
  }
}
