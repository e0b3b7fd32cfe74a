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
  deriveFields?: (record: DocumentData) => object;
}

/**
 * Saves what a form changes in one record: a new one, or the one that was `opened`. Create it when the form opens, and keep it
 * for all attempts to save: then a retry doesn't create a second record, and changes by other people aren't overwritten.
 */
export class RecordEdit<T extends object> {
  readonly id: string;
  /** The record as it was opened, or last saved by this form. */
  private savedRecord: object;
  private isStored: boolean;
  /**
   * The last write, as long as it isn't known whether it arrived: its record, and the earlier stored values of the changed
   * fields.
   */
  private lastWrite?: { record: object; stood: object };
  /** The stored record that last conflicted with this form. The user was told: if they save again, their values replace it. */
  private conflictingRecord?: object;

  constructor(
    opened?: Partial<T> & { id?: string },
    private readonly rules: EditRules = {},
  ) {
    this.id = opened?.id ?? newId();
    this.savedRecord = deepCopy(opened ?? {});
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
      this.lastWrite = { record: deepCopy(record), stood: {} };
      const whole = { ...record, ...this.rules.deriveFields?.(record) };
      return () => {
        write.set<DocumentData, DocumentData>(ref, whole);
        return whole;
      };
    }
    this.checkLastWrite(stands);
    const changes = this.changesTo(stands, record);
    if (Object.keys(changes).length === 0) return () => stands;
    const stood = Object.keys(changes).map((name) => [name, stands[name]]);
    this.lastWrite = { record: deepCopy(record), stood: Object.fromEntries(stood) };
    Object.assign(changes, this.rules.deriveFields?.({ ...stands, ...changes }));
    // A field that was emptied is deleted from the record.
    const fields = Object.entries(changes).map(([name, value]) => [name, value ?? deleteField()]);
    return () => {
      write.update(ref, Object.fromEntries(fields));
      return { ...stands, ...changes };
    };
  }

  private changesTo(stands: object, record: object): Record<string, unknown> {
    const isSure = isDeepEqual(this.conflictingRecord, stands, this.rules.counterFields);
    try {
      return mergeChanges(this.savedRecord, record, stands, {
        ...this.rules,
        mayOverwrite: isSure,
      });
    } catch (error) {
      this.conflictingRecord = deepCopy(stands);
      throw error;
    }
  }

  markAsSaved(record: object): void {
    this.savedRecord = deepCopy({ ...this.savedRecord, ...record });
    this.isStored = true;
    this.lastWrite = undefined;
  }

  /**
   * Finds out whether the last write arrived although its response got lost, and marks it as saved if so. A write changes all its
   * fields at once, so it hasn't arrived if one of them still has its earlier value. The new values aren't compared, because
   * others may have changed them since.
   */
  private checkLastWrite(stands: Record<string, unknown>): void {
    if (!this.lastWrite) return;
    const { record, stood } = this.lastWrite;
    if (Object.entries(stood).every(([name, value]) => !isDeepEqual(value, stands[name])))
      this.markAsSaved(record);
  }
}

/** A form that a service can save. The service chooses the document. */
export interface Savable {
  save(ref: DocumentReference): Promise<void>;
}

export interface PreparedSave {
  edit: RecordEdit<object>;
  ref: DocumentReference;
  record: object;
  onSaved?: () => void;
}

/** Saves several records in one transaction. `more` adds writes that don't come from a form. */
export async function saveRecordEdits(
  savings: [PreparedSave, ...PreparedSave[]],
  more?: (write: Transaction) => void,
): Promise<void> {
  await runTransaction(savings[0].ref.firestore, async (write) => {
    const puts = savings.map(({ edit, ref, record }) => edit.prepare(write, ref, record));
    for (const put of await Promise.all(puts)) put();
    more?.(write);
  });
  for (const { edit, record, onSaved } of savings) {
    edit.markAsSaved(record);
    onSaved?.();
  }
}
