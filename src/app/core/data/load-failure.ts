/** Why data couldn't be loaded: `denied` if this user may not see it, `true` for every other reason. */
export type LoadFailure = true | 'denied';

export const loadFailureFrom = (error: unknown): LoadFailure => {
  const { code } = (error ?? {}) as { code?: unknown };
  return String(code).endsWith('permission-denied') ? 'denied' : true;
};
