// What one person has the store keep in a day. A full disk would close the shop for everybody.
import type { DocumentChange, Documents, StoredDocument } from '../database/documents.ts';
import { servedNow } from '../fair-turns.ts';

const DAY = 24 * 3_600_000;
const MB = 1024 ** 2;

/** Some thousand photos. */
export const FILES_IN_A_DAY = 1024 * MB;
/** Who works on the goods and orders of a large shop all day writes a tenth of it. */
const RECORDS_IN_A_DAY = 256 * MB;

/** Of guests, who have no uid, it is one for all. */
type Uid = string | undefined;

export class Allowance {
  private readonly most: number;
  private readonly used = new Map<Uid, number>();

  constructor(most = RECORDS_IN_A_DAY) {
    this.most = most;
    setInterval(() => this.used.clear(), DAY).unref();
  }

  isUsedUp(uid: Uid): boolean {
    return (this.used.get(uid) ?? 0) >= this.most;
  }

  /** What the machine's owner does, who has no name, counts for nobody. */
  count(uid: Uid, size: number): void {
    if (uid !== '') this.used.set(uid, (this.used.get(uid) ?? 0) + size);
  }

  /** Counts what the store's own functions and reactions write for people. */
  follow(documents: Documents): void {
    documents.onCommit((changes, by) => {
      if (by === undefined) this.count(servedNow(), growthBy(changes));
    });
  }
}

/** By how much the records have grown. What takes the place of something else fills no disk. */
export const growthBy = (changes: DocumentChange[]): number =>
  changes.reduce(
    (sum, { before, after }) => sum + Math.max(0, lengthOf(after) - lengthOf(before)),
    0,
  );

const lengthOf = (document?: StoredDocument) =>
  document ? JSON.stringify(document.fields).length : 0;
