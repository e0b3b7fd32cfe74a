/** Returns Firebase's code for an error, such as "not-found". */
export const errorCode = (error: unknown): string | undefined =>
  (error as { code?: string } | undefined)?.code;

/** Whether the user has reached the daily limit of the server for records, data that its functions write, or files. */
export const isDailyLimitReached = (error: unknown): boolean =>
  ['out-of-range', 'functions/out-of-range', 'storage/quota-exceeded'].includes(
    errorCode(error) ?? '',
  );
