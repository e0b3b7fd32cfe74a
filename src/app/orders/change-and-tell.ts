import { type DocumentReference, getDocFromServer, onSnapshot } from 'firebase/firestore';
import { runTransaction } from '../core/write-now';
import type { Order } from './order';

/** Takes an order a step on, and has the customer told of it once. `changesOf` answers nothing for one that stands there. */
export async function changeAndTell(
  ref: DocumentReference,
  changesOf: (order: Order) => Partial<Order> | undefined,
  tell: () => void,
): Promise<void> {
  let isSent = false;
  try {
    await runTransaction(ref.firestore, async (write) => {
      const changes = changesOf((await write.get(ref)).data() as Order);
      if (!changes) return;
      isSent = true;
      write.update(ref, changes);
    });
  } catch (error) {
    if (!isSent || !(await hasArrived(ref, (order) => !changesOf(order), tell))) throw error;
  }
  if (isSent) tell();
}

/**
 * Asks the order itself whether a change arrived whose answer got lost. As long as the store can't be reached nobody
 * knows; the customer is told as soon as it can.
 */
export async function hasArrived(
  ref: DocumentReference,
  isThere: (order: Order) => boolean,
  tell: () => void,
): Promise<boolean> {
  const now = await getDocFromServer(ref).catch(() => undefined);
  if (now) return isThere(now.data() as Order);
  nextAnswer(ref)
    .then((order) => isThere(order) && tell())
    .catch(() => {});
  return false;
}

/** The order as the store has it, once the store can be reached. */
const nextAnswer = (ref: DocumentReference): Promise<Order> =>
  new Promise((answer, fail) => {
    const stop = onSnapshot(
      ref,
      { includeMetadataChanges: true },
      (found) => {
        if (found.metadata.fromCache) return;
        stop();
        answer(found.data() as Order);
      },
      fail,
    );
  });
