/** Whether `version` is older than `required`. Compares number by number: "1.9.0" is older than "1.10.0". */
export function isOlder(version: string, required: string): boolean {
  const [own, least] = [version, required].map((text) => text.split('.').map(Number));
  const differing = least.findIndex((number, n) => number !== (own[n] ?? 0));
  return differing >= 0 && (own[differing] ?? 0) < least[differing];
}
