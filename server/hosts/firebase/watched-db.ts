import { isDeepStrictEqual } from 'node:util';
import { initializeApp } from 'firebase-admin/app';
import { type Firestore, getFirestore } from 'firebase-admin/firestore';
import type { DocumentChange } from '../../database/documents.ts';
import { encodeFields } from '../../database/values.ts';
import type { Doc, Fields, Transaction } from '../../db.ts';
import { FirebaseDb, toDoc } from './db.ts';

let projects = 0;

/** An empty database in the Cloud Firestore emulator, for tests. Reports its writes, as the local database does. */
export class WatchedDb extends FirebaseDb {
  tell!: (changes: DocumentChange[], by?: string) => void;
  private readonly firestore: Firestore;
  private readonly known = new Map<string, Doc>();

  constructor() {
    const projectId = `demo-${process.pid}-${projects++}`;
    const firestore = getFirestore(initializeApp({ projectId }, projectId));
    super(firestore);
    this.firestore = firestore;
  }

  /** Copies all documents of another database into this one, without reporting these writes. */
  async fillLike({ known }: WatchedDb): Promise<void> {
    await super.transaction(async (documents) => {
      for (const { path, data } of known.values()) documents.set(path, data);
    });
    for (const [path, doc] of known) this.known.set(path, doc);
  }

  async writeAs(uid: string, path: string, data?: Fields): Promise<void> {
    await (data ? super.set(path, data) : super.delete(path));
    await this.note([path], uid);
  }

  override async set(path: string, data: Fields, how?: { merge: boolean }): Promise<void> {
    await super.set(path, data, how);
    await this.note([path]);
  }

  override async update(path: string, changes: Fields): Promise<void> {
    await super.update(path, changes);
    await this.note([path]);
  }

  override async delete(path: string): Promise<void> {
    await super.delete(path);
    await this.note([path]);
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
          set: (path, data, how) => {
            paths.push(path);
            documents.set(path, data, how);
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
    await this.note(paths);
    return result;
  }

  private async note(paths: string[], by?: string): Promise<void> {
    if (!paths.length) return;
    const written = [...new Set(paths)].map((path) => this.firestore.doc(path));
    // One request for all documents, because requests take most of the tests' time.
    for (const found of await this.firestore.getAll(...written)) {
      const { path } = found.ref;
      const after = toDoc(found);
      const before = this.known.get(path);
      if (isDeepStrictEqual(before, after)) continue;
      if (after) this.known.set(path, after);
      else this.known.delete(path);
      this.tell([{ path, before: asStored(before), after: asStored(after) }], by);
    }
  }
}

const asStored = (doc?: Doc) =>
  doc && { path: doc.path, fields: encodeFields(doc.data), created: 0, updated: 0 };
