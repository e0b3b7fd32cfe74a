// Reads and writes documents in Cloud Firestore, for the server's own functions and triggers.
import {
  type DocumentSnapshot,
  FieldPath,
  FieldValue,
  type Firestore,
  GeoPoint as StoredPoint,
  type Query as StoredQuery,
  Timestamp,
  type Transaction as StoredTransaction,
} from 'firebase-admin/firestore';
import { isPlainObject } from '../../../common/plain-object.ts';
import {
  type Db,
  type Doc,
  FieldTransform,
  type Fields,
  GeoPoint,
  type QueryOptions,
  type Transaction,
} from '../../db.ts';
import { createQueue, createQueues } from '../../queue.ts';

/** The maximum number of attempts for a transaction. Each failed attempt means that another transaction has succeeded. */
const MAX_ATTEMPTS = 25;

export class FirebaseDb implements Db {
  private readonly firestoreClient: Firestore;
  /** Retries conflicting transactions one at a time: fifty people who buy the same product would otherwise keep conflicting. */
  private readonly inTurn = createQueue();
  /** Runs transactions with the same busy path in turn: after a conflict, Firestore would wait for a second or more. */
  private readonly inTurnAt = createQueues();

  constructor(store: Firestore) {
    this.firestoreClient = store;
  }

  async get<T = Fields>(path: string): Promise<Doc<T> | undefined> {
    return toDoc(await this.firestoreClient.doc(path).get());
  }

  async query<T = Fields>(collection: string, query?: QueryOptions): Promise<Doc<T>[]> {
    return docsFrom(await this.queryFor(collection, query).get());
  }

  async count(collection: string, query?: QueryOptions): Promise<number> {
    return (await this.queryFor(collection, query).count().get()).data().count;
  }

  async set(path: string, data: Fields, options?: { merge: boolean }): Promise<void> {
    await this.firestoreClient.doc(path).set(toFirestoreFields(data), options ?? {});
  }

  async update(path: string, changes: Fields): Promise<void> {
    const firestoreFields = toFirestoreFields(changes);
    // Firestore refuses an update without fields.
    if (Object.keys(firestoreFields).length)
      await this.firestoreClient.doc(path).update(firestoreFields);
  }

  async delete(path: string): Promise<void> {
    await this.firestoreClient.doc(path).delete();
  }

  async add(collection: string, data: Fields): Promise<string> {
    const id = this.newId();
    await this.set(`${collection}/${id}`, data);
    return id;
  }

  newId(): string {
    return this.firestoreClient.collection('ids').doc().id;
  }

  transaction<T>(
    work: (documents: Transaction) => Promise<T>,
    busyPaths: string[] = [],
  ): Promise<T> {
    return this.inTurnAt(busyPaths, () => this.runTransaction(work));
  }

  private async runTransaction<T>(work: (documents: Transaction) => Promise<T>): Promise<T> {
    const run = (maxAttempts: number) =>
      this.firestoreClient.runTransaction((documents) => work(this.wrapTransaction(documents)), {
        maxAttempts,
      });
    try {
      return await run(1);
    } catch (error) {
      // Firestore's own errors have a number as their code. Usually another transaction was faster, so try again.
      if (typeof (error as { code?: unknown }).code !== 'number') throw error;
      return this.inTurn(() => run(MAX_ATTEMPTS));
    }
  }

  private wrapTransaction(transaction: StoredTransaction): Transaction {
    const docRef = (path: string) => this.firestoreClient.doc(path);
    return {
      get: async (path) => toDoc(await transaction.get(docRef(path))),
      query: async (collection, query) =>
        docsFrom(await transaction.get(this.queryFor(collection, query))),
      set: (path, data, options) =>
        void transaction.set(docRef(path), toFirestoreFields(data), options ?? {}),
      update: (path, changes) => {
        const firestoreFields = toFirestoreFields(changes);
        if (Object.keys(firestoreFields).length) transaction.update(docRef(path), firestoreFields);
      },
      delete: (path) => void transaction.delete(docRef(path)),
    };
  }

  private queryFor(
    collection: string,
    { where = [], orderBy = [], startAfter, limit }: QueryOptions = {},
  ) {
    let query: StoredQuery = this.firestoreClient.collection(collection);
    for (const [field, operator, value] of where) {
      query = query.where(field, operator, toFirestoreValue(value));
    }
    for (const [field, direction] of orderBy) query = query.orderBy(field, direction);
    if (startAfter) query = query.orderBy(FieldPath.documentId()).startAfter(startAfter);
    return limit === undefined ? query : query.limit(limit);
  }
}

export const toDoc = <T = Fields>(snapshot: DocumentSnapshot): Doc<T> | undefined =>
  snapshot.exists
    ? { id: snapshot.id, path: snapshot.ref.path, data: fromFirestoreValue(snapshot.data()) as T }
    : undefined;

const docsFrom = <T>({ docs }: { docs: DocumentSnapshot[] }) =>
  docs.map((snapshot) => toDoc<T>(snapshot)!);

/** Converts a value from Firestore's types to the server's own. */
function fromFirestoreValue(value: unknown): unknown {
  if (value instanceof Timestamp) return value.toDate();
  if (value instanceof StoredPoint) return new GeoPoint(value.latitude, value.longitude);
  if (Array.isArray(value)) return value.map(fromFirestoreValue);
  return isPlainObject(value) ? mapValues(value, fromFirestoreValue) : value;
}

/** Converts a value to Firestore's types. Leaves out undefined fields; in a list, undefined becomes null. */
function toFirestoreValue(value: unknown): unknown {
  if (value instanceof GeoPoint) return new StoredPoint(value.latitude, value.longitude);
  if (value instanceof FieldTransform) return transformFor(value);
  if (Array.isArray(value)) return value.map((item: unknown) => toFirestoreValue(item) ?? null);
  return isPlainObject(value) ? toFirestoreFields(value) : value;
}

function toFirestoreFields(data: Fields): Fields {
  const definedEntries = Object.entries(data).filter(([, value]) => value !== undefined);
  return mapValues(Object.fromEntries(definedEntries), toFirestoreValue);
}

const mapValues = (map: Fields, change: (value: unknown) => unknown): Fields =>
  Object.fromEntries(Object.entries(map).map(([name, value]) => [name, change(value)]));

function transformFor({ kind, value }: FieldTransform): FieldValue {
  if (kind === 'serverTime') return FieldValue.serverTimestamp();
  if (kind === 'increment') return FieldValue.increment(value as number);
  const items = (value as unknown[]).map(toFirestoreValue);
  return kind === 'listAddition'
    ? FieldValue.arrayUnion(...items)
    : FieldValue.arrayRemove(...items);
}
