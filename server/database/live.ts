// Live queries. A commit costs only those of the collections that it touched, and people who look at the
// same page share one query.
import type { DocumentChange, Documents, StoredDocument } from './documents.ts';
import { type Query, collectionOf, comparePlaces, lastName, matches, orderKeys } from './query.ts';

/** What one commit did to the answer of a query. */
export interface Difference {
  /** New in the answer, or changed there. */
  shown: StoredDocument[];
  /** Changed, so that they no longer belong. */
  left: StoredDocument[];
  deleted: string[];
  /** Unchanged, but beyond the limit now. */
  pushedOut: string[];
}

export class Live {
  private readonly documents: Documents;
  /** By the last name of the collection, then by what is asked. */
  private readonly queries = new Map<string, Map<string, LiveQuery>>();
  private readonly singles = new Map<string, Set<(document?: StoredDocument) => void>>();

  constructor(documents: Documents) {
    this.documents = documents;
    documents.onCommit((changes) => this.tell(changes));
  }

  /** Answers how to stop. */
  watchDocument(path: string, listener: (document?: StoredDocument) => void): () => void {
    const listeners = this.singles.get(path) ?? new Set();
    this.singles.set(path, listeners.add(listener));
    return () => {
      listeners.delete(listener);
      if (!listeners.size && this.singles.get(path) === listeners) this.singles.delete(path);
    };
  }

  watchQuery(query: Query, listener: (difference: Difference) => void): () => void {
    const collection = lastName(query.collection);
    const asked = JSON.stringify(query);
    const queries = this.queries.get(collection) ?? new Map<string, LiveQuery>();
    this.queries.set(collection, queries);
    const live = queries.get(asked) ?? new LiveQuery(this.documents, query);
    queries.set(asked, live);
    live.listeners.add(listener);
    return () => {
      live.listeners.delete(listener);
      if (!live.listeners.size && queries.get(asked) === live) queries.delete(asked);
    };
  }

  private tell(changes: DocumentChange[]): void {
    const collections = new Map<string, DocumentChange[]>();
    for (const change of changes) {
      for (const listener of this.singles.get(change.path) ?? []) listener(change.after);
      const collection = lastName(collectionOf(change.path));
      const others = collections.get(collection);
      if (others) others.push(change);
      else collections.set(collection, [change]);
    }
    for (const [collection, touched] of collections) {
      for (const live of this.queries.get(collection)?.values() ?? []) {
        const difference = live.after(touched);
        if (difference) for (const listener of live.listeners) listener(difference);
      }
    }
  }
}

class LiveQuery {
  readonly listeners = new Set<(difference: Difference) => void>();
  private readonly documents: Documents;
  private readonly query: Query;
  /** What a limited query shows now. Without a limit each document can be judged by itself. */
  private page?: StoredDocument[];

  constructor(documents: Documents, query: Query) {
    this.documents = documents;
    this.query = query;
    if (query.limit !== undefined) this.page = documents.query(query);
  }

  after(changes: DocumentChange[]): Difference | undefined {
    const { query } = this;
    const difference: Difference = { shown: [], left: [], deleted: [], pushedOut: [] };
    const belongs = (document?: StoredDocument) => document && matches(query, document);
    if (!this.page) {
      for (const { path, before, after } of changes) {
        if (after && belongs(after)) difference.shown.push(after);
        else if (belongs(before)) {
          if (after) difference.left.push(after);
          else difference.deleted.push(path);
        }
      }
    } else {
      const old = new Set(this.page.map(({ path }) => path));
      if (!changes.some(({ path, after }) => old.has(path) || (after && this.enters(after)))) {
        return undefined;
      }
      this.page = this.documents.query(query);
      const changed = new Map(changes.map((change) => [change.path, change]));
      for (const document of this.page) {
        if (!old.delete(document.path) || changed.has(document.path))
          difference.shown.push(document);
      }
      for (const path of old) {
        const change = changed.get(path);
        if (!change || belongs(change.after)) difference.pushedOut.push(path);
        else if (change.after) difference.left.push(change.after);
        else difference.deleted.push(path);
      }
    }
    return Object.values(difference).some((list: unknown[]) => list.length)
      ? difference
      : undefined;
  }

  /** Whether a document now belongs to the page, not behind its end. */
  private enters(document: StoredDocument): boolean {
    if (!matches(this.query, document)) return false;
    const last = this.page!.length < this.query.limit! ? undefined : this.page!.at(-1);
    if (!last) return true;
    const [place, end] = [document, last].map((one) => orderKeys(this.query, one)!);
    return comparePlaces(this.query, place!, end!) < 0;
  }
}
