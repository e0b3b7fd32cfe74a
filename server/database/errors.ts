/** Why a request is refused: the status codes that clients know. */
export type DatabaseErrorCode =
  | 'INVALID_ARGUMENT'
  | 'NOT_FOUND'
  | 'ALREADY_EXISTS'
  | 'PERMISSION_DENIED'
  | 'FAILED_PRECONDITION'
  | 'ABORTED'
  | 'OUT_OF_RANGE'
  | 'UNIMPLEMENTED'
  | 'UNAVAILABLE'
  | 'UNAUTHENTICATED';

export class DatabaseError extends Error {
  readonly reason: DatabaseErrorCode;
  constructor(reason: DatabaseErrorCode, message: string) {
    super(message);
    this.reason = reason;
  }
}

export const invalidArgument = (message: string) => new DatabaseError('INVALID_ARGUMENT', message);
