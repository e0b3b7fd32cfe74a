/** What Firebase calls a failure, such as "not-found". */
export const codeOf = (error: unknown): string | undefined =>
  (error as { code?: string } | undefined)?.code;
