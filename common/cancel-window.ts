/**
 * Whether a customer may still cancel an order of that age, in milliseconds. The store's window is "minutes:seconds";
 * without one there is no limit.
 */
export function isInCancelWindow(age: number, window = ''): boolean {
  if (!window) return true;
  const [minutes, seconds] = window.split(':').map((part) => Number.parseInt(part, 10));
  return age / 1000 < minutes * 60 + seconds;
}
