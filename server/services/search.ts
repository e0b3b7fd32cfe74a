import type { Fields } from '../db.ts';
import type { Host, Search } from '../host.ts';
import { forEachLoggingErrors } from '../people.ts';
import { type SearchRecord, createSearchRecords } from '../search-record.ts';
import { algolia } from './algolia.ts';
import type { ServiceKeyReader } from './keys.ts';
import { typesense } from './typesense.ts';

/** A search engine that clients query directly. The server only sends it the products. */
export interface SearchEngine extends Search {
  /** Creates or updates the search engine's index. */
  prepare(): Promise<void>;
  /** How clients reach the search engine: fields of `settings/environment`. */
  forPhones: Fields;
}

/** How many records are sent at a time. */
const BATCH_SIZE = 500;

/** The search engines for which the store has keys: one, both or none. */
export class SearchEngines implements Search {
  private readonly keys: ServiceKeyReader;
  private readonly project: string;

  constructor(keys: ServiceKeyReader, project: string) {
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

  /** Sends all products to the search engines, then tells clients how to reach the engines. Returns false if there are none. */
  async indexAllProducts(host: Host): Promise<boolean> {
    const engines = await this.all();
    if (engines.length === 0) return false;
    for (const engine of engines) await engine.prepare();
    const records = await createSearchRecords(host.db, await host.db.query('products'));
    for (let start = 0; start < records.length; start += BATCH_SIZE) {
      const batch = records.slice(start, start + BATCH_SIZE);
      // If an engine refuses a batch, sends its records one by one. Only those that are refused are missing then, and logged.
      await this.save(batch).catch(() =>
        forEachLoggingErrors(batch, host, (record) => this.save([record])),
      );
    }
    // Resets the settings of an engine that the store may have used before.
    const emptySettings: Fields = { ALGOLIA_APP_ID: '', useTypesense: false };
    const phoneSettings = Object.assign(
      emptySettings,
      ...engines.map((engine) => engine.forPhones),
    ) as Fields;
    await host.db.set('settings/environment', phoneSettings, { merge: true });
    return true;
  }

  private async all(): Promise<SearchEngine[]> {
    const { algolia: algoliaKeys, typesense: typesenseKeys } = await this.keys();
    return [
      ...(algoliaKeys?.appId && algoliaKeys.adminKey && algoliaKeys.searchKey
        ? [algolia(algoliaKeys, this.project)]
        : []),
      ...(typesenseKeys?.address && typesenseKeys.adminKey && typesenseKeys.searchKey
        ? [typesense(typesenseKeys, this.project)]
        : []),
    ];
  }
}
