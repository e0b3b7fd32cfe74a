// Times are in microseconds, as clients get them.

/** Later than the last, whatever the machine's clock does: clients throw away what is older than what they have. */
export const nextTimestamp = (last: number) => Math.max(Date.now() * 1000, last + 1);

/** As clients read it, with all six digits. */
export function formatTimestamp(time: number): string {
  const micros = String(time % 1_000_000).padStart(6, '0');
  return new Date(Math.floor(time / 1000)).toISOString().slice(0, 20) + micros + 'Z';
}

/** The digits may be padded to nine. */
export function parseTimestamp(text: string): number {
  const fraction = /\.(\d+)Z$/.exec(text)?.[1] ?? '';
  const seconds = Date.parse(text.replace(/\.\d+Z$/, 'Z')) / 1000;
  return seconds * 1_000_000 + Number(fraction.padEnd(6, '0').slice(0, 6));
}
