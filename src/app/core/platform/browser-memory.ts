/** What there was no room for: it is known until the app closes. */
const unkept = new Map<string, string>();

/** A text that the browser itself keeps, beside the phone's memory. */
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
