import type { Caller, Host } from '../host.ts';

/** A function that clients call by name: `area-name` is the export `name` of `functions/<area>.ts`. */
export type ServerFunction<Argument = unknown, Result = unknown> = (
  host: Host,
  argument: Argument,
  caller: Caller,
) => Promise<Result>;

export type CallErrorCode =
  | 'unauthenticated'
  | 'permission-denied'
  | 'invalid-argument'
  | 'not-found'
  | 'out-of-range'
  | 'internal';

/** Thrown if a call isn't allowed or makes no sense. */
export class CallError extends Error {
  readonly status: CallErrorCode;
  constructor(status: CallErrorCode, message: string) {
    super(message);
    this.status = status;
  }
}
