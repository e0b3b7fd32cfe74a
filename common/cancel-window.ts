interface Cancellable {
  payment?: { completed?: boolean; mode?: string | null };
}

/**
 * Whether its customer may still call an order off. `age` in milliseconds, `window` the store's "minutes:seconds" for it;
 * without one there is no limit, and none for who hasn't agreed yet to pay anything.
 */
export function canStillCancel({ payment }: Cancellable, age: number, window = ''): boolean {
  const isAgreed = payment?.completed === true || payment?.mode === 'cash';
  if (!window || !isAgreed) return true;
  const [minutes, seconds] = window.split(':').map((part) => Number.parseInt(part, 10));
  return age / 1000 < minutes! * 60 + seconds!;
}
