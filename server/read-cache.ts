import type { Db, Doc, Transaction } from './db.ts';
import type { Host } from './host.ts';

type Get = Db['get'];

/** Reads each document only once, until `forget` is called. */
function cacheReads(get: Get): { get: Get; forget: () => void } {
  const cachedReads = new Map<string, Promise<Doc<never> | undefined>>();
  return {
    get(path: string) {
      const documentRead = cachedReads.get(path) ?? get<never>(path);
      cachedReads.set(path, documentRead);
      return documentRead;
    },
    forget: () => cachedReads.clear(),
  };
}

/**
 * Returns the host with a read cache. Use it for one call, or for all triggers of one write: many functions read the same few
 * documents, and the cloud charges for each read. Each write and each transaction clears the cache.
 */
export function withReadCache(host: Host): Host {
  const { db } = host;
  const { get, forget } = cacheReads(db.get.bind(db));
  const thenForget = <T>(done: Promise<T>): Promise<T> => done.finally(forget);
  const cachedMethods: Pick<Db, 'get' | 'set' | 'update' | 'delete' | 'transaction'> = {
    get,
    set: (...args) => thenForget(db.set(...args)),
    update: (...args) => thenForget(db.update(...args)),
    delete: (path) => thenForget(db.delete(path)),
    transaction: (work, busyPaths) =>
      thenForget(
        db.transaction((documents) => {
          forget();
          const { get: getCached } = cacheReads(documents.get.bind(documents));
          return work(Object.assign(Object.create(documents) as Transaction, { get: getCached }));
        }, busyPaths),
      ),
  };
  const value = Object.assign(Object.create(db) as Db, cachedMethods);
  return Object.create(host, { db: { value } }) as Host;
}
