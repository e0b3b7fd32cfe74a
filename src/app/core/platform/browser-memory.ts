/** Texts that didn't fit into the browser's storage. They last until the app closes. */
const unkept = new Map<string, string>();

/**
 * Reads a text from the browser's own storage, without waiting. `PhoneMemory.forgetUser` doesn't remove it. For anything else, use
 * `PhoneMemory`.
 */
export const readBrowserMemory = (key: string): string | null =>
  unkept.get(key) ?? localStorage.getItem(key);

export function writeBrowserMemory(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
    unkept.delete(key);
  } catch {
    unkept.set(key, text);
  }
}

export function deleteBrowserMemory(key: string): void {
  unkept.delete(key);
  localStorage.removeItem(key);
}
