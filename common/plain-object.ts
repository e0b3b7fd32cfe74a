/**
 * Whether a value is a simple record. Timestamps and locations of the database are objects of their own classes, so they don't
 * count.
 */
export const isPlainObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
