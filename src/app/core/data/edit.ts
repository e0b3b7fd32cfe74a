import {
  type DocumentData,
  type DocumentReference,
  type Transaction,
  deleteField,
} from 'firebase/firestore';
import { type MergeRules, deepCopy, isDeepEqual, mergeChanges } from './merge';
import { newId } from './new-id';
import { runTransaction } from './online-writes';

/** The record that was to be changed is gone. */
export class DeletedMeanwhileError extends Error {}

export interface EditRules extends MergeRules {
  /** Settings may not have been saved yet: what isn't there is made, not missed. */
  mayBeNew?: boolean;
  /** What is worked out from the record as it will stand, such as the lowest price of a list. */
  derived?: (record: DocumentData) => object;
}

/**
 * What a form does to one record: it makes a new one, or changes the one that was `opened`. The form begins it when it
 * opens and keeps it over every try, so that a save whose answer got lost doesn't make a second record, and nobody else's
 * change is written over.
 */
export class RecordEdit<T extends object> {
  readonly id: string;
  /** The record as far as this form knows it. */
  private known: object;
  private isStored: boolean;
  /** The record that was written last, and what stood in its changed fields, as long as nobody knows whether it arrived. */
  private sent?: { record: object; stood: object };
  /** The record whose changes by others this person was told of: who saves once more wants the own ones. */
  private refused?: object;

  constructor(
    opened?: Partial<T> & { id?: string },
    private readonly rules: EditRules = {},
  ) {
    this.id = opened?.id ?? newId();
    this.known = deepCopy(opened ?? {});
    this.isStored = opened !== undefined;
  }

  /** Writes the fields of `record` that were changed here. Without a network it fails, and leaves nothing to be sent later. */
  save(ref: DocumentReference, record: Partial<T>): Promise<void> {
    return saveAll([{ edit: this, ref, record }]);
  }

  /**
   * Looks at what stands by now; the answered function then writes, as transactions read before they write, and answers the
   * whole record.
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
    // An emptied field leaves the record.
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
   * The database's client, too, sends a change again when it misses the answer. A change arrives whole or not at all: it
   * hasn't as long as one of its fields stands as it did. Others may have changed them since.
   */
  private lookForSent(stands: Record<string, unknown>): void {
    if (!this.sent) return;
    const { record, stood } = this.sent;
    if (Object.entries(stood).every(([name, value]) => !isDeepEqual(value, stands[name])))
      this.saved(record);
  }
}

/** A form that a service saves where the record stands. */
export interface Savable {
  save(ref: DocumentReference): Promise<void>;
}

export interface Saving {
  edit: RecordEdit<object>;
  ref: DocumentReference;
  record: object;
  saved?: () => void;
}

/** Saves several records, all or none. `more` writes what no form holds. */
export async function saveAll(
  savings: Saving[],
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
