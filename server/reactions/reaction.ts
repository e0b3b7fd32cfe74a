import type { Doc, Fields } from '../db.ts';
import type { Host } from '../host.ts';

export interface Change {
  /** The names in the reaction's path, such as `uid` of `users/{uid}`. */
  params: Record<string, string>;
  path: string;
  /** As this write found the document. */
  before?: Doc<Fields>;
  /** As this write left it. Later ones may have changed it since. */
  written?: Doc<Fields>;
  /** As it is now. */
  after?: Doc<Fields>;
  /** When this was written. */
  at: Date;
  /** Who wrote: a person's uid, or undefined for the store itself. */
  by?: string;
}

/** What the store does by itself after a document was written; it must change nothing when there is nothing to do. */
export interface Reaction {
  /** For instance `orders/{id}`. */
  on: string;
  /** Draws papers or goes through all people: other reactions don't wait for it, and the document may have changed since. */
  isLong?: boolean;
  /**
   * Whether the cloud may run it for many documents of its kind at once. What these have in common, such as a counter, it
   * must change in transactions. For one document it runs after one write at a time.
   */
  isParallel?: boolean;
  run(host: Host, change: Change): Promise<void>;
}

export interface NewFile {
  path: string;
  contentType: string;
}

export interface FileReaction {
  /** For instance `products/{id}/images/{file}`. */
  onFile: string;
  run(host: Host, file: NewFile & { params: Record<string, string> }): Promise<void>;
}
