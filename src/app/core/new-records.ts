import { type CollectionReference, type DocumentReference, doc } from 'firebase/firestore';
import { RequestIds } from './request-ids';
import { isStored, setNow } from './write-now';

/** Adds records to a list. One whose answer got lost isn't there twice when it is sent again. */
export class NewRecords {
  private readonly ids = new RequestIds(() => doc(this.list).id);

  constructor(private readonly list: CollectionReference) {}

  /** The id of the same record, if it has arrived without the phone hearing of it. */
  async arrived(record: object): Promise<string | undefined> {
    const id = this.ids.unanswered(record);
    if (!id || !(await isStored(doc(this.list, id)))) return undefined;
    this.ids.answered();
    return id;
  }

  /** `more` is written too, but may differ the next time. */
  async add(record: object, more: object = {}): Promise<string> {
    const id = this.ids.idFor(record);
    await createNow(doc(this.list, id), { ...record, ...more });
    this.ids.answered();
    return id;
  }
}

/** Sent again since the line lost the answer, a new record can be refused: it is there already. */
export async function createNow(place: DocumentReference, record: object): Promise<void> {
  try {
    await setNow(place, record);
  } catch (error) {
    if (!(await isStored(place))) throw error;
  }
}
