// Live queries. A commit only costs work for the queries on collections that it changed, and users who look at the same page
// share one query.
import { randomUUID } from 'node:crypto';
import {
  BATCH_SIZE,
  type DocumentChange,
  type Documents,
  type StoredDocument,
} from './documents.ts';
import {
  type Cursor,
  type Query,
  collectionOf,
  compareSortKeys,
  cursorAfter,
  documentSortKeys,
  lastSegment,
  matches,
} from './query.ts';

/** How one commit has changed the result of a query. */
export interface QueryResultChange {
  /** Documents that are new in the result, or have changed there. */
  shown: StoredDocument[];
  /** Documents that have changed and no longer match the query. */
  left: StoredDocument[];
  deleted: string[];
  /** Paths of documents that still match the query, but are now beyond its limit. */
  pushedOut: string[];
}

export class LiveQueries {
  private readonly documents: Documents;
  /** All live queries, by the last part of the collection's path, then by the query as JSON. */
  private readonly queries = new Map<string, Map<string, LiveQuery>>();
  private readonly documentListeners = new Map<string, Set<(document?: StoredDocument) => void>>();

  constructor(documents: Documents) {
    this.documents = documents;
    documents.onCommit((changes) => this.notifyListeners(changes));
  }

  /** Returns a function that stops the listener. */
  watchDocument(path: string, listener: (document?: StoredDocument) => void): () => void {
    const listeners = this.documentListeners.get(path) ?? new Set();
    this.documentListeners.set(path, listeners.add(listener));
    return () => {
      listeners.delete(listener);
      if (!listeners.size && this.documentListeners.get(path) === listeners)
        this.documentListeners.delete(path);
    };
  }

  /**
   * Calls `listener` with each later change of the result. `answer` returns the current result in batches; while it is read,
   * changes to the earlier batches are already reported.
   */
  watchQuery(
    query: Query,
    listener: (difference: QueryResultChange) => void,
  ): { answer: Iterable<StoredDocument[]>; stop: () => void } {
    const collection = lastSegment(query.collection);
    const isLong = query.limit !== undefined && query.limit > BATCH_SIZE;
    // Large pages aren't shared: a page grows while it is read, at the speed of the client that reads it.
    const queryKey = isLong ? randomUUID() : JSON.stringify(query);
    const queries = this.queries.get(collection) ?? new Map<string, LiveQuery>();
    this.queries.set(collection, queries);
    const liveQuery = queries.get(queryKey) ?? new LiveQuery(this.documents, query);
    queries.set(queryKey, liveQuery);
    liveQuery.listeners.add(listener);
    return {
      answer: isLong ? liveQuery.readInBatches() : this.documents.queryInBatches(query),
      stop() {
        liveQuery.listeners.delete(listener);
        if (!liveQuery.listeners.size && queries.get(queryKey) === liveQuery)
          queries.delete(queryKey);
      },
    };
  }

  private notifyListeners(changes: DocumentChange[]): void {
    const collections = new Map<string, DocumentChange[]>();
    for (const change of changes) {
      for (const listener of this.documentListeners.get(change.path) ?? []) listener(change.after);
      const collection = lastSegment(collectionOf(change.path));
      const earlierChanges = collections.get(collection);
      if (earlierChanges) earlierChanges.push(change);
      else collections.set(collection, [change]);
    }
    for (const [collection, collectionChanges] of collections) {
      for (const liveQuery of this.queries.get(collection)?.values() ?? []) {
        const difference = liveQuery.applyChanges(collectionChanges);
        if (difference) for (const listener of liveQuery.listeners) listener(difference);
      }
    }
  }
}

/** A document's position in the sorted result. */
interface ResultPosition {
  path: string;
  keys: string[];
  nextStart: Cursor;
}

class LiveQuery {
  readonly listeners = new Set<(difference: QueryResultChange) => void>();
  private readonly documents: Documents;
  private readonly query: Query;
  /**
   * For a query with a limit: the documents that it finds now. Without a limit, this list isn't needed, because each document can
   * be checked on its own.
   */
  private page: ResultPosition[] = [];
  /** Whether the collection may have more matching documents after the page. */
  private mayHaveMore = true;

  constructor(documents: Documents, query: Query) {
    this.documents = documents;
    this.query = query;
    if (query.limit !== undefined && query.limit <= BATCH_SIZE) this.extend(query.limit);
  }

  *readInBatches(): Generator<StoredDocument[]> {
    for (let batch; (batch = this.extend(BATCH_SIZE)).length;) yield batch;
  }

  applyChanges(changes: DocumentChange[]): QueryResultChange | undefined {
    const difference =
      this.query.limit === undefined
        ? this.updateWithoutLimit(changes)
        : this.updateWithLimit(changes);
    return Object.values(difference).some((list: unknown[]) => list.length)
      ? difference
      : undefined;
  }

  private updateWithoutLimit(changes: DocumentChange[]): QueryResultChange {
    const difference: QueryResultChange = { shown: [], left: [], deleted: [], pushedOut: [] };
    for (const { path, before, after } of changes) {
      if (this.belongs(after)) difference.shown.push(after);
      else if (this.belongs(before)) {
        if (after) difference.left.push(after);
        else difference.deleted.push(path);
      }
    }
    return difference;
  }

  private updateWithLimit(changes: DocumentChange[]): QueryResultChange {
    const { query } = this;
    const lastPosition = this.page.at(-1);
    const changesByPath = new Map(changes.map((change) => [change.path, change]));
    const removedPositions = this.page.filter(({ path }) => changesByPath.has(path));
    if (removedPositions.length)
      this.page = this.page.filter(({ path }) => !changesByPath.has(path));

    const addedDocuments = changes
      .map(({ after }) => after)
      .filter((after) => this.belongs(after))
      .filter((after) => {
        const position = this.resultPositionOf(after);
        // The documents after the page aren't loaded, so one that moves there is left out until `extend` reads it.
        if (
          this.mayHaveMore &&
          !(lastPosition && compareSortKeys(query, position.keys, lastPosition.keys) <= 0)
        )
          return false;
        const nextIndex = this.page.findIndex(
          ({ keys }) => compareSortKeys(query, position.keys, keys) < 0,
        );
        this.page.splice(nextIndex < 0 ? this.page.length : nextIndex, 0, position);
        return true;
      });
    const pushedOut = new Set(this.page.splice(query.limit!).map(({ path }) => path));
    if (pushedOut.size) this.mayHaveMore = true;
    const shown = [
      ...addedDocuments.filter(({ path }) => !pushedOut.has(path)),
      ...this.extend(removedPositions.length),
    ];

    const difference: QueryResultChange = { shown, left: [], deleted: [], pushedOut: [] };
    const isShown = new Set(shown.map(({ path }) => path));
    for (const { path } of removedPositions) {
      const { after } = changesByPath.get(path)!;
      if (isShown.has(path)) continue;
      if (this.belongs(after)) pushedOut.add(path);
      else if (after) difference.left.push(after);
      else difference.deleted.push(path);
    }
    difference.pushedOut.push(...pushedOut);
    return difference;
  }

  /** Reads up to `most` documents that follow after the page, as far as the limit allows. */
  private extend(most: number): StoredDocument[] {
    const limit = Math.min(most, this.query.limit! - this.page.length);
    if (!this.mayHaveMore || limit <= 0) return [];
    const start = this.page.at(-1)?.nextStart ?? this.query.start;
    const nextDocuments = this.documents.query({ ...this.query, start, limit });
    for (const document of nextDocuments) this.page.push(this.resultPositionOf(document));
    this.mayHaveMore = nextDocuments.length === limit;
    return nextDocuments;
  }

  private belongs(document?: StoredDocument): document is StoredDocument {
    return document !== undefined && matches(this.query, document);
  }

  private resultPositionOf(document: StoredDocument): ResultPosition {
    const { query } = this;
    return {
      path: document.path,
      keys: documentSortKeys(query, document)!,
      nextStart: cursorAfter(query, document),
    };
  }
}
