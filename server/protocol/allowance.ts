// What one person has the store keep in a day. A full disk would close the shop for everybody.
import type { DocumentChange, Documents, StoredDocument } from '../database/documents.ts';
import { currentPerson } from '../fair-turns.ts';

const DAY = 24 * 3_600_000;
const MB = 1024 ** 2;

/** Some thousand photos. */
export const FILES_IN_A_DAY = 1024 * MB;
/** Who works on the goods and orders of a large shop all day writes a tenth of it. */
const RECORDS_IN_A_DAY = 256 * MB;

export class Allowance {
  private readonly most: number;
  /** By the names under which people take turns: one guest doesn't use up the day of the others. */
  private readonly used = new Map<string, number>();

  constructor(most = RECORDS_IN_A_DAY) {
    this.most = most;
    setInterval(() => this.used.clear(), DAY).unref();
  }

  /** Whether whoever is served now has had it all. */
  isUsedUp(): boolean {
    return (this.used.get(currentPerson()) ?? 0) >= this.most;
  }

  /** What the store does for itself or for the machine's owner, who have no name, counts for nobody. */
  count(size: number): void {
    const person = currentPerson();
    if (person) this.used.set(person, (this.used.get(person) ?? 0) + size);
  }

  /** Counts what people write, and what functions and reactions write for them. */
  follow(documents: Documents): this {
    documents.onCommit((changes) => this.count(growthBy(changes)));
    return this;
  }
}

/** By how much the records have grown. What takes the place of something else fills no disk. */
const growthBy = (changes: DocumentChange[]): number =>
  changes.reduce(
    (sum, { before, after }) => sum + Math.max(0, lengthOf(after) - lengthOf(before)),
    0,
  );

const lengthOf = (document?: StoredDocument) =>
  document ? JSON.stringify(document.fields).length : 0;
