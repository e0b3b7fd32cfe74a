/** Why something isn't there: `denied` when this person may not see it. */
export type Failure = true | 'denied';

export const failureOf = (error: unknown): Failure => {
  const { code } = (error ?? {}) as { code?: unknown };
  return String(code).endsWith('permission-denied') ? 'denied' : true;
};
