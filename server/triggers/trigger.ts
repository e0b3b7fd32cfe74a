import type { Doc, Fields } from '../db.ts';
import type { Host } from '../host.ts';

export interface Change {
  /** The placeholders of the trigger's path and their values, such as `uid` in `users/{uid}`. */
  params: Record<string, string>;
  path: string;
  /** The document before this write. */
  before?: Doc<Fields>;
  /** The document after this write. Later writes may have changed it since. */
  written?: Doc<Fields>;
  /** The document as it is now. */
  after?: Doc<Fields>;
  /** The time of the write. */
  at: Date;
  /**
   * The uid of the user who wrote the document. Undefined for the server itself. For guests, it is "guest" in the cloud, but
   * undefined on the local server.
   */
  by?: string;
}

/**
 * Something that the server does after a document was written. Its own writes run triggers too, so it must write nothing if
 * nothing is left to do.
 */
export interface Trigger {
  /** The path of the documents, such as `orders/{id}`. */
  on: string;
  /**
   * Whether the trigger takes long, because it draws documents or goes through all users. Other triggers don't wait for it, so
   * the document may have changed before it runs.
   */
  isLong?: boolean;
  /**
   * Whether the cloud may run this trigger for many documents at once. The trigger must then use transactions to change shared
   * data, such as a counter. Writes of the same document are still handled one at a time.
   */
  isParallel?: boolean;
  run(host: Host, change: Change): Promise<void>;
}

export interface NewFile {
  path: string;
  contentType: string;
}

export interface FileTrigger {
  /** The path of the files, such as `products/{id}/images/{file}`, or `**` for all files. */
  onFile: string;
  run(host: Host, file: NewFile & { params: Record<string, string> }): Promise<void>;
}
