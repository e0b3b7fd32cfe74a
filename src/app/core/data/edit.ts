import {
  type DocumentData,
  type DocumentReference,
  type Transaction,
  deleteField,
} from './firestore';
import { type MergeRules, deepCopy, isDeepEqual, mergeChanges } from './merge';
import { newId } from './new-id';
import { runTransaction } from './online-writes';

/** The record to change has been deleted. */
export class DeletedMeanwhileError extends Error {}

export interface EditRules extends MergeRules {
  /** Creates the record if it doesn't exist, instead of failing. For settings, which may never have been saved. */
  mayBeNew?: boolean;
  /** Returns the fields that are calculated from the record as it will be stored, such as the lowest price of a list. */
  derived?: (record: DocumentData) => object;
}

/**
 * Saves what a form changes in one record: a new one, or the one that was `opened`. Create it when the form opens, and keep it
 * for all attempts to save: then a retry doesn't create a second record, and changes by other people aren't overwritten.
 */
export class RecordEdit<T extends object> {
  readonly id: string;
  /** The record as it was opened, or last saved by this form. */
  private known: object;
  private isStored: boolean;
  /**
   * The last write, as long as it isn't known whether it arrived: its record, and the earlier stored values of the changed
   * fields.
   */
  private sent?: { record: object; stood: object };
  /** The stored record that last conflicted with this form. The user was told: if they save again, their values replace it. */
  private refused?: object;

  constructor(
    opened?: Partial<T> & { id?: string },
    private readonly rules: EditRules = {},
  ) {
    this.id = opened?.id ?? newId();
    this.known = deepCopy(opened ?? {});
    this.isStored = opened !== undefined;
  }

  /** Writes the fields of `record` that were changed here. Without a network it fails, and nothing is sent later. */
  save(ref: DocumentReference, record: Partial<T>): Promise<void> {
    return saveRecordEdits([{ edit: this, ref, record }]);
  }

  /**
   * Reads the stored record, and returns a function that writes the changes and returns the complete record. Two steps, because a
   * transaction has to read everything before it writes.
   */
  async prepare(
    write: Transaction,
    ref: DocumentReference,
    record: Partial<T>,
  ): Promise<() => object> {
    const stands = (await write.get(ref)).data();
    if (!stands) {
      if (this.isStored && !this.rules.mayBeNew) throw new DeletedMeanwhileError();
      this.sent = { record: deepCopy(record), stood: {} };
      const whole = { ...record, ...this.rules.derived?.(record) };
      return () => {
        write.set<DocumentData, DocumentData>(ref, whole);
        return whole;
      };
    }
    this.lookForSent(stands);
    const changes = this.changesTo(stands, record);
    if (Object.keys(changes).length === 0) return () => stands;
    const stood = Object.keys(changes).map((name) => [name, stands[name]]);
    this.sent = { record: deepCopy(record), stood: Object.fromEntries(stood) };
    Object.assign(changes, this.rules.derived?.({ ...stands, ...changes }));
    // A field that was emptied is deleted from the record.
    const fields = Object.entries(changes).map(([name, value]) => [name, value ?? deleteField()]);
    return () => {
      write.update(ref, Object.fromEntries(fields));
      return { ...stands, ...changes };
    };
  }

  private changesTo(stands: object, record: object): Record<string, unknown> {
    const isSure = isDeepEqual(this.refused, stands, this.rules.counted);
    try {
      return mergeChanges(this.known, record, stands, { ...this.rules, isSure });
    } catch (error) {
      this.refused = deepCopy(stands);
      throw error;
    }
  }

  saved(record: object): void {
    this.known = deepCopy({ ...this.known, ...record });
    this.isStored = true;
    this.sent = undefined;
  }

  /**
   * Finds out whether the last write arrived although its response got lost, and marks it as saved if so. A write changes all its
   * fields at once, so it hasn't arrived if one of them still has its earlier value. The new values aren't compared, because
   * others may have changed them since.
   */
  private lookForSent(stands: Record<string, unknown>): void {
    if (!this.sent) return;
    const { record, stood } = this.sent;
    if (Object.entries(stood).every(([name, value]) => !isDeepEqual(value, stands[name])))
      this.saved(record);
  }
}

/** A form that a service can save. The service chooses the document. */
export interface Savable {
  save(ref: DocumentReference): Promise<void>;
}

export interface Saving {
  edit: RecordEdit<object>;
  ref: DocumentReference;
  record: object;
  saved?: () => void;
}

/** Saves several records in one transaction. `more` adds writes that don't come from a form. */
export async function saveRecordEdits(
  savings: [Saving, ...Saving[]],
  more?: (write: Transaction) => void,
): Promise<void> {
  await runTransaction(savings[0].ref.firestore, async (write) => {
    const puts = savings.map(({ edit, ref, record }) => edit.prepare(write, ref, record));
    for (const put of await Promise.all(puts)) put();
    more?.(write);
  });
  for (const { edit, record, saved } of savings) {
    edit.saved(record);
    saved?.();
  }
}
