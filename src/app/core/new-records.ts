import {
  type CollectionReference,
  type DocumentReference,
  doc,
  getDocFromServer,
} from 'firebase/firestore';
import { setNow } from './write-now';

/** Adds records to a list. One whose answer got lost isn't there twice when it is sent again. */
export class NewRecords {
  private sent?: { request: string; place: DocumentReference };

  constructor(private readonly list: CollectionReference) {}

  /** The id of the same record, if it has arrived without the phone hearing of it. */
  async arrived(record: object): Promise<string | undefined> {
    if (this.sent?.request !== JSON.stringify(record)) return undefined;
    const { place } = this.sent;
    if (!(await stands(place))) return undefined;
    this.sent = undefined;
    return place.id;
  }

  /** `more` is written too, but may differ the next time. */
  async add(record: object, more: object = {}): Promise<string> {
    const request = JSON.stringify(record);
    const place = this.sent?.request === request ? this.sent.place : doc(this.list);
    this.sent = { request, place };
    await createNow(place, { ...record, ...more });
    this.sent = undefined;
    return place.id;
  }
}

/** Sent again since the line lost the answer, a new record can be refused: it is there already. */
export async function createNow(place: DocumentReference, record: object): Promise<void> {
  try {
    await setNow(place, record);
  } catch (error) {
    if (!(await stands(place))) throw error;
  }
}

const stands = (place: DocumentReference): Promise<boolean> =>
  getDocFromServer(place).then(
    (found) => found.exists(),
    () => false,
  );
