/** Whether `version` is older than `required`. Compares number by number: "1.9.0" is older than "1.10.0". */
export function isOlder(version: string, required: string): boolean {
  const versionParts = version.split('.').map(Number);
  for (const [index, requiredPart] of required.split('.').map(Number).entries()) {
    const versionPart = versionParts[index] ?? 0;
    if (versionPart !== requiredPart) return versionPart < requiredPart;
  }
  return false;
}
