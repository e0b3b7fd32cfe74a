import { AsyncLocalStorage } from 'node:async_hooks';

const person = new AsyncLocalStorage<string>();

/** For whom the store is at work: what follows from what somebody asks for is done for them, too. Empty when it is for nobody. */
export const servedNow = (): string => person.getStore() ?? '';

export const serve = <T>(uid: string, work: () => T): T => person.run(uid, work);
