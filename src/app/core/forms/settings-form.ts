import type { DocumentReference } from 'firebase/firestore';
import { AsyncValue } from '../data/async-value';
import { RecordEdit, type Savable, type Saving, saveAll } from '../data/edit';
import { type MergeRules, deepCopy, isDeepEqual } from '../data/merge';

/** The form of one of the store's settings records. The service reads it, and has it saved where it stands. */
export class SettingsForm<Values extends object> implements Savable {
  private readonly answer = new AsyncValue(() => this.read());
  /** Undefined until the record has arrived. */
  readonly values = this.answer.value;
  readonly hasFailed = this.answer.hasFailed;
  /** A copy, since the form writes into its values. */
  private opened: object = {};
  private edit = new RecordEdit<object>();

  /** With `recordOf` where the record doesn't look like the form. */
  constructor(
    private readonly ask: () => Promise<Values>,
    private readonly recordOf = (values: Values): object => values,
    private readonly rules: MergeRules = {},
  ) {}

  /** Also for a screen that is entered again: what was typed stays. */
  async load(): Promise<void> {
    if (!this.isChanged()) await this.answer.load();
  }

  private async read(): Promise<Values> {
    const values = await this.ask();
    this.opened = deepCopy(this.recordOf(values));
    this.edit = new RecordEdit(this.opened, { ...this.rules, mayBeNew: true });
    return values;
  }

  private isChanged(): boolean {
    const values = this.values();
    return values !== undefined && !isDeepEqual(this.opened, this.recordOf(values));
  }

  save(ref: DocumentReference): Promise<void> {
    return saveAll([this.savingAt(ref)]);
  }

  /** For records that are saved together. With `also` for what the form doesn't hold, such as a picture's new address. */
  savingAt(ref: DocumentReference, also: object = {}): Saving {
    const record = this.recordOf(this.values()!);
    const opened = deepCopy(record);
    return {
      edit: this.edit,
      ref,
      record: { ...record, ...also },
      saved: () => (this.opened = opened),
    };
  }
}
