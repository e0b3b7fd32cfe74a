import { type DocumentReference, onSnapshot } from 'firebase/firestore';
import { runTransaction } from '../core/write-now';
import type { Order } from './order';

/**
 * Takes an order a step on, and has the customer told of it once. `changesOf` answers nothing for an order that stands
 * there already. When the line loses the store's answer, the customer is told as soon as the line is back.
 */
export async function changeAndTell(
  place: DocumentReference,
  changesOf: (order: Order) => Partial<Order> | undefined,
  tell: () => void,
): Promise<void> {
  let isSent = false;
  try {
    await runTransaction(place.firestore, async (write) => {
      const changes = changesOf((await write.get(place)).data() as Order);
      if (!changes) return;
      isSent = true;
      write.update(place, changes);
    });
  } catch (error) {
    const tellIfArrived = (order: Order) => {
      if (!changesOf(order)) tell();
    };
    // It may also have come to nothing.
    if (isSent)
      nextAnswer(place)
        .then(tellIfArrived)
        .catch(() => {});
    throw error;
  }
  if (isSent) tell();
}

/** The order as the store has it, once the store can be reached. */
const nextAnswer = (place: DocumentReference): Promise<Order> =>
  new Promise((answer, fail) => {
    const stop = onSnapshot(
      place,
      { includeMetadataChanges: true },
      (found) => {
        if (found.metadata.fromCache) return;
        stop();
        answer(found.data() as Order);
      },
      fail,
    );
  });
