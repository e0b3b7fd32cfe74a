// Timestamps are numbers of microseconds, since clients see them with that precision.

/** Returns a timestamp after `last`, even if the clock was set back: clients discard data that is older than theirs. */
export const nextTimestamp = (last: number) => Math.max(Date.now() * 1000, last + 1);

/** Formats a timestamp for clients, with all six decimal places. */
export function formatTimestamp(time: number): string {
  const micros = String(time % 1_000_000).padStart(6, '0');
  return new Date(Math.floor(time / 1000)).toISOString().slice(0, 20) + micros + 'Z';
}

/** Parses a client's timestamp. It may have up to nine decimal places, of which six count. */
export function parseTimestamp(text: string): number {
  const fraction = /\.(\d+)Z$/.exec(text)?.[1] ?? '';
  const seconds = Date.parse(text.replace(/\.\d+Z$/, 'Z')) / 1000;
  return seconds * 1_000_000 + Number(fraction.padEnd(6, '0').slice(0, 6));
}
