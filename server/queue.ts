/** Returns a function that runs tasks one after the other. A task must not wait for another one of the same queue. */
export function createQueue(): <T>(work: () => Promise<T>) => Promise<T> {
  let lastTask: Promise<unknown> = Promise.resolve();
  return (work) => {
    const task = lastTask.then(work, work);
    lastTask = task;
    return task;
  };
}

/** Returns a function that runs tasks with a name in common one after the other, and all others in parallel. */
export function createQueues(): <T>(names: string[], work: () => Promise<T>) => Promise<T> {
  const lastTasks = new Map<string, Promise<unknown>>();
  return (names, work) => {
    const task = Promise.allSettled(names.map(async (name) => lastTasks.get(name))).then(work);
    for (const name of names) lastTasks.set(name, task);
    const forget = () => {
      for (const name of names) if (lastTasks.get(name) === task) lastTasks.delete(name);
    };
    task.then(forget, forget);
    return task;
  };
}
