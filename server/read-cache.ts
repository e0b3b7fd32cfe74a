import type { Db, Doc, Transaction } from './db.ts';
import type { Host } from './host.ts';

type Get = Db['get'];

/** Reads each document only once, until `forget` is called. */
function cacheReads(get: Get): { get: Get; forget: () => void } {
  const known = new Map<string, Promise<Doc<never> | undefined>>();
  return {
    get(path: string) {
      const found = known.get(path) ?? get<never>(path);
      known.set(path, found);
      return found;
    },
    forget: () => known.clear(),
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
  const shared: Pick<Db, 'get' | 'set' | 'update' | 'delete' | 'transaction'> = {
    get,
    set: (...given) => thenForget(db.set(...given)),
    update: (...given) => thenForget(db.update(...given)),
    delete: (path) => thenForget(db.delete(path)),
    transaction: (work, busyPaths) =>
      thenForget(
        db.transaction((documents) => {
          forget();
          const { get: getHere } = cacheReads(documents.get.bind(documents));
          return work(Object.assign(Object.create(documents) as Transaction, { get: getHere }));
        }, busyPaths),
      ),
  };
  const value = Object.assign(Object.create(db) as Db, shared);
  return Object.create(host, { db: { value } }) as Host;
}
