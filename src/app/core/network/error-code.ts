/** What Firebase calls a failure, such as "not-found". */
export const errorCode = (error: unknown): string | undefined =>
  (error as { code?: string } | undefined)?.code;

/** The store has kept as much for this person as it does in a day: records, what its functions write, or files. */
export const isDailyLimitReached = (error: unknown): boolean =>
  ['out-of-range', 'functions/out-of-range', 'storage/quota-exceeded'].includes(
    errorCode(error) ?? '',
  );
