interface Cancellable {
  payment?: { completed?: boolean; mode?: string | null };
}

/**
 * Whether the customer can still cancel an order. `age` is in milliseconds, `window` the store's time limit as "minutes:seconds".
 * There is no limit if `window` is empty, or before the customer has agreed to pay.
 */
export function canStillCancel({ payment }: Cancellable, age: number, window = ''): boolean {
  const isAgreed = payment?.completed === true || payment?.mode === 'cash';
  if (!window || !isAgreed) return true;
  const [minutes = 0, seconds = 0] = window.split(':').map((part) => Number.parseInt(part, 10));
  return age / 1000 < minutes * 60 + seconds;
}
