/** Whether `version` is older than `required`. Compares number by number: "1.9.0" is older than "1.10.0". */
export function isOlder(version: string, required: string): boolean {
  const own = version.split('.').map(Number);
  for (const [at, least] of required.split('.').map(Number).entries()) {
    const number = own[at] ?? 0;
    if (number !== least) return number < least;
  }
  return false;
}
