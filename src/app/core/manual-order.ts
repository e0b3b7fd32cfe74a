import { type Moment, toDate } from './dates';

// Lists that the store orders by hand stand newest first by `sortedAt`. A moved item gets a time between its new
// neighbours, so that no other item has to be written.

interface Sorted {
  id: string;
  sortedAt?: Moment;
}

/** What a reorder list tells at the end of a drag. */
interface Move {
  from: number;
  to: number;
  complete: (stay: boolean) => void;
}

const beyond = 5 * 60_000;

/** The new time of the item at `from`, which goes to another place. */
export function computeSortedAtForMove(
  list: Pick<Sorted, 'sortedAt'>[],
  from: number,
  to: number,
): Date {
  const time = (index: number) => toDate(list[index].sortedAt)?.getTime() ?? 0;
  const next = from < to ? to + 1 : to - 1;
  if (next === list.length) return new Date(time(to) - beyond);
  if (next < 0) return new Date(time(to) + beyond);
  return new Date((time(to) + time(next)) / 2);
}

/** For the end of a drag: saves the item's new time, and answers the list as it stands now. */
export function moveByHand<T extends Sorted>(
  list: T[],
  { from, to, complete }: Move,
  save: (id: string, sortedAt: Date) => unknown,
): T[] {
  // The page draws the new order, so the reorder list puts the row back.
  complete(false);
  // Also told of a row that was dropped where it stood.
  if (from === to) return list;
  const moved = { ...list[from], sortedAt: computeSortedAtForMove(list, from, to) };
  void save(moved.id, moved.sortedAt);
  return list.toSpliced(from, 1).toSpliced(to, 0, moved);
}
