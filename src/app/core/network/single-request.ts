import { type CollectionReference, doc } from 'firebase/firestore';
import { newId } from '../data/new-id';
import { isDeepEqual } from '../data/merge';
import { runTransaction } from '../data/online-writes';

/** An earlier try did arrive, and asked for something else: that one stands. */
export class EarlierRequestError extends Error {}

/**
 * What the store acts on as soon as it has it, such as a broadcast or a credit. It goes out under one id until its answer is
 * there, so that it happens once, however often it is sent.
 */
export class SingleRequest {
  /** Of what is sent next. */
  id = newId();

  /** `more` is written too, but may differ the next time. */
  async send(list: CollectionReference, record: object, more: object = {}): Promise<void> {
    const ref = doc(list, this.id);
    const first = await runTransaction(list.firestore, async (write) => {
      const stands = (await write.get(ref)).data();
      if (!stands) write.set(ref, { ...record, ...more });
      return stands;
    });
    this.id = newId();
    const isOther = Object.entries(record).some(
      ([name, value]) => !isDeepEqual(value, first?.[name]),
    );
    if (first && isOther) throw new EarlierRequestError();
  }
}
