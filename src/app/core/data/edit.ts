import { convertFields } from '../../../../common/setting-types.ts';
import { settingsDescriptionOf } from '../../../../common/settings.ts';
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
 * Saves what a form changes in one record: a new one, or `openedRecord`. Create it when the form opens, and keep it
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
    openedRecord?: Partial<T> & { id?: string },
    private readonly rules: EditRules = {},
  ) {
    this.id = openedRecord?.id ?? newId();
    this.savedRecord = deepCopy(openedRecord ?? {});
    this.isStored = openedRecord !== undefined;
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
    const storedFields = (await write.get(ref)).data();
    if (!storedFields) {
      if (this.isStored && !this.rules.mayBeNew) throw new DeletedMeanwhileError();
      this.lastWrite = { record: deepCopy(record), stood: {} };
      const completeRecord = { ...record, ...this.rules.deriveFields?.(record) };
      return () => {
        write.set<DocumentData, DocumentData>(ref, completeRecord);
        return completeRecord;
      };
    }
    // Read settings like the form did: older and imported ones may contain numbers as text.
    const storedRecord = convertFields(settingsDescriptionOf(ref.path) ?? {}, storedFields);
    this.checkLastWrite(storedRecord);
    const changes = this.changesTo(storedRecord, record);
    if (Object.keys(changes).length === 0) return () => storedRecord;
    const earlierValues = Object.keys(changes).map((name) => [name, storedRecord[name]]);
    this.lastWrite = { record: deepCopy(record), stood: Object.fromEntries(earlierValues) };
    Object.assign(changes, this.rules.deriveFields?.({ ...storedRecord, ...changes }));
    // A field that was emptied is deleted from the record.
    const fields = Object.entries(changes).map(([name, value]) => [name, value ?? deleteField()]);
    return () => {
      write.update(ref, Object.fromEntries(fields));
      return { ...storedRecord, ...changes };
    };
  }

  private changesTo(storedRecord: object, record: object): Record<string, unknown> {
    const isSure = isDeepEqual(this.conflictingRecord, storedRecord, this.rules.counterFields);
    try {
      return mergeChanges(this.savedRecord, record, storedRecord, {
        ...this.rules,
        mayOverwrite: isSure,
      });
    } catch (error) {
      this.conflictingRecord = deepCopy(storedRecord);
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
  private checkLastWrite(storedRecord: Record<string, unknown>): void {
    if (!this.lastWrite) return;
    const { record, stood: earlierValues } = this.lastWrite;
    if (
      Object.entries(earlierValues).every(
        ([name, value]) => !isDeepEqual(value, storedRecord[name]),
      )
    )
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

/** Saves several records in one transaction. `writeMore` adds writes that don't come from a form. */
export async function saveRecordEdits(
  saves: [PreparedSave, ...PreparedSave[]],
  writeMore?: (write: Transaction) => void,
): Promise<void> {
  await runTransaction(saves[0].ref.firestore, async (write) => {
    const preparedWrites = saves.map(({ edit, ref, record }) => edit.prepare(write, ref, record));
    for (const writeRecord of await Promise.all(preparedWrites)) writeRecord();
    writeMore?.(write);
  });
  for (const { edit, record, onSaved } of saves) {
    edit.markAsSaved(record);
    onSaved?.();
  }
}
