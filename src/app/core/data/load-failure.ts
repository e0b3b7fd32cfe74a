/** Why something isn't there: `denied` when this person may not see it. */
export type LoadFailure = true | 'denied';

export const loadFailureFrom = (error: unknown): LoadFailure => {
  const { code } = (error ?? {}) as { code?: unknown };
  return String(code).endsWith('permission-denied') ? 'denied' : true;
};
