import { signal } from '@angular/core';
import { changedFields } from './form-values';

/**
 * A stored record that is being edited. A colleague may change it meanwhile, so only those fields are saved that were
 * changed here, and those that the record doesn't have yet.
 */
export class RecordForm<Values extends object, Stored extends object = Values> {
  /** Undefined until the record has arrived. */
  readonly values = signal<Values | undefined>(undefined);
  private stored: Record<string, unknown> = {};
  /** A copy, since the form writes into its values. */
  private opened: object = {};

  /** With `recordOf` where the record doesn't look like the form. */
  constructor(private readonly recordOf = (values: Values): object => values) {}

  /** Shows the record as it is by now, whenever the screen hears of it. What was typed stays. */
  show(values: Values, stored: object = {}): void {
    if (Object.keys(changedFields(this.opened, this.record())).length > 0) return;
    this.values.set(values);
    this.stored = { ...stored };
    this.opened = copyOf(this.recordOf(values));
  }

  /**
   * What is to be saved. Until `saved`, nobody knows what stands in the record: what is changed back counts as changed, too.
   */
  changes(): Partial<Stored> {
    const record = this.record();
    const missing = Object.entries(record).filter(([field]) => this.stored[field] === undefined);
    const changes = { ...Object.fromEntries(missing), ...changedFields(this.opened, record) };
    const isSettled = ([field]: [string, unknown]) => !(field in changes);
    this.opened = Object.fromEntries(Object.entries(this.opened).filter(isSettled));
    return changes as Partial<Stored>;
  }

  saved(changes: Partial<Stored>): void {
    Object.assign(this.stored, changes);
    Object.assign(this.opened, copyOf(changes));
  }

  private record(): object {
    const values = this.values();
    return values ? this.recordOf(values) : {};
  }
}

/** As fields are compared: a time of the database wouldn't stay the same otherwise. */
const copyOf = (record: object): object => JSON.parse(JSON.stringify(record));
