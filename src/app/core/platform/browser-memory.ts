/** Texts that didn't fit into the browser's storage. They last until the app closes. */
const fallbackStorage = new Map<string, string>();

/**
 * Reads a text from the browser's own storage, without waiting. `PhoneMemory.forgetUser` doesn't remove it. For anything else, use
 * `PhoneMemory`.
 */
export const readBrowserMemory = (key: string): string | null =>
  fallbackStorage.get(key) ?? localStorage.getItem(key);

export function writeBrowserMemory(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
    fallbackStorage.delete(key);
  } catch {
    fallbackStorage.set(key, text);
  }
}

export function deleteBrowserMemory(key: string): void {
  fallbackStorage.delete(key);
  localStorage.removeItem(key);
}
