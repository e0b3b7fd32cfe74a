// Limits how much of something one person can use in a day: mostly the disk, because a full one would stop the store for
// everybody.
import type { DocumentChange, Documents, StoredDocument } from '../database/documents.ts';
import { currentPerson } from '../fair-turns.ts';

const DAY = 24 * 3_600_000;
const MB = 1024 ** 2;

/** How much one person can store in files in a day, in bytes: about a thousand photos. */
export const MAX_FILE_BYTES_PER_DAY = 1024 * MB;
/** How much one person's writes can add to the records in a day, in bytes. Managing a large store takes a tenth of it. */
const MAX_RECORD_BYTES_PER_DAY = 256 * MB;

export class DailyQuota {
  private readonly limit: number;
  /**
   * How much each person has used today, by user id, or by address for guests. So one guest can't use up the limit of all
   * others.
   */
  private readonly used = new Map<string, number>();

  constructor(limit = MAX_RECORD_BYTES_PER_DAY) {
    this.limit = limit;
    setInterval(() => this.used.clear(), DAY).unref();
  }

  /** Whether the person whose request is being handled has reached the limit. */
  isUsedUp(): boolean {
    return (this.used.get(currentPerson()) ?? 0) >= this.limit;
  }

  /**
   * Adds to what the current person has used. What the server does for itself or for the machine's owner isn't limited:
   * `currentPerson` is then empty.
   */
  count(size: number): void {
    const person = currentPerson();
    if (person) this.used.set(person, (this.used.get(person) ?? 0) + size);
  }

  /** Counts what people write themselves, and what functions and triggers write for them. */
  countWritesTo(documents: Documents): this {
    documents.onCommit((changes) => this.count(growthBy(changes)));
    return this;
  }
}

/** Returns by how many characters the records have grown. Replacing data with something of the same size doesn't count. */
const growthBy = (changes: DocumentChange[]): number =>
  changes.reduce(
    (sum, { before, after }) => sum + Math.max(0, lengthOf(after) - lengthOf(before)),
    0,
  );

const lengthOf = (document?: StoredDocument) =>
  document ? JSON.stringify(document.fields).length : 0;
