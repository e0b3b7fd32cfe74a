/** Returns a function that runs tasks one after the other. A task must not wait for another one of the same queue. */
export function createQueue(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const turn = last.then(work, work);
    last = turn;
    return turn;
  };
}

/** Returns a function that runs tasks with a name in common one after the other, and all others in parallel. */
export function createQueues(): <T>(names: string[], work: () => Promise<T>) => Promise<T> {
  const last = new Map<string, Promise<unknown>>();
  return (names, work) => {
    const turn = Promise.allSettled(names.map(async (name) => last.get(name))).then(work);
    for (const name of names) last.set(name, turn);
    const forget = () => {
      for (const name of names) if (last.get(name) === turn) last.delete(name);
    };
    turn.then(forget, forget);
    return turn;
  };
}
