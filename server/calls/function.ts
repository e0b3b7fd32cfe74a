import type { Caller, Host } from '../host.ts';

/** A function that clients call by name: `area-name` is the export `name` of `functions/<area>.ts`. */
export type StoreFunction<Argument = unknown, Result = unknown> = (
  host: Host,
  argument: Argument,
  caller: Caller,
) => Promise<Result>;

export type Refusal =
  | 'unauthenticated'
  | 'permission-denied'
  | 'invalid-argument'
  | 'not-found'
  | 'out-of-range'
  | 'internal';

/** Thrown if a call isn't allowed or makes no sense. */
export class CallError extends Error {
  readonly status: Refusal;
  constructor(status: Refusal, message: string) {
    super(message);
    this.status = status;
  }
}
