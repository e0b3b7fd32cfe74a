/** Returns a copy of the list in which one entry is changed. */
export const changeEntry = <T>(
  list: readonly T[],
  index: number,
  change: (entry: T) => NoInfer<T>,
): T[] => list.map((entry, position) => (position === index ? change(entry) : entry));
