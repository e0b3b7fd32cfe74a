import { isDeepStrictEqual } from 'node:util';
import { initializeApp } from 'firebase-admin/app';
import { type Firestore, getFirestore } from 'firebase-admin/firestore';
import type { DocumentChange } from '../../database/documents.ts';
import { encodeFields } from '../../database/values.ts';
import type { Doc, Fields, Transaction } from '../../db.ts';
import { FirebaseDb, toDoc } from './db.ts';

let projectCount = 0;

/** An empty database in the Cloud Firestore emulator, for tests. Reports its writes, as the local database does. */
export class WatchedDb extends FirebaseDb {
  onWrite!: (changes: DocumentChange[], writer?: string) => void;
  private readonly firestore: Firestore;
  private readonly knownDocuments = new Map<string, Doc>();

  constructor() {
    const projectId = `demo-${process.pid}-${projectCount++}`;
    const firestore = getFirestore(initializeApp({ projectId }, projectId));
    super(firestore);
    this.firestore = firestore;
  }

  /** Copies all documents of another database into this one, without reporting these writes. */
  async copyFrom({ knownDocuments }: WatchedDb): Promise<void> {
    await super.transaction(async (documents) => {
      for (const { path, data } of knownDocuments.values()) documents.set(path, data);
    });
    for (const [path, doc] of knownDocuments) this.knownDocuments.set(path, doc);
  }

  async writeAs(uid: string, path: string, data?: Fields): Promise<void> {
    await (data ? super.set(path, data) : super.delete(path));
    await this.reportChanges([path], uid);
  }

  override async set(path: string, data: Fields, options?: { merge: boolean }): Promise<void> {
    await super.set(path, data, options);
    await this.reportChanges([path]);
  }

  override async update(path: string, changes: Fields): Promise<void> {
    await super.update(path, changes);
    await this.reportChanges([path]);
  }

  override async delete(path: string): Promise<void> {
    await super.delete(path);
    await this.reportChanges([path]);
  }

  override async transaction<T>(
    work: (documents: Transaction) => Promise<T>,
    busyPaths?: string[],
  ): Promise<T> {
    let paths: string[] = [];
    const attempt = () =>
      super.transaction((documents) => {
        paths = [];
        return work({
          ...documents,
          set: (path, data, options) => {
            paths.push(path);
            documents.set(path, data, options);
          },
          update: (path, changes) => {
            paths.push(path);
            documents.update(path, changes);
          },
          delete: (path) => {
            paths.push(path);
            documents.delete(path);
          },
        });
      }, busyPaths);
    // A busy emulator closes transactions that have waited for long. Cloud Firestore reports that in other words, after which its
    // client tries again by itself.
    const result = await attempt().catch((error: Error) => {
      if (error.message.includes('Transaction is invalid or closed')) return attempt();
      throw error;
    });
    await this.reportChanges(paths);
    return result;
  }

  private async reportChanges(paths: string[], writer?: string): Promise<void> {
    if (!paths.length) return;
    const documentRefs = [...new Set(paths)].map((path) => this.firestore.doc(path));
    // One request for all documents, because requests take most of the tests' time.
    for (const snapshot of await this.firestore.getAll(...documentRefs)) {
      const { path } = snapshot.ref;
      const after = toDoc(snapshot);
      const before = this.knownDocuments.get(path);
      if (isDeepStrictEqual(before, after)) continue;
      if (after) this.knownDocuments.set(path, after);
      else this.knownDocuments.delete(path);
      this.onWrite(
        [{ path, before: toStoredDocument(before), after: toStoredDocument(after) }],
        writer,
      );
    }
  }
}

const toStoredDocument = (doc?: Doc) =>
  doc && { path: doc.path, fields: encodeFields(doc.data), created: 0, updated: 0 };
