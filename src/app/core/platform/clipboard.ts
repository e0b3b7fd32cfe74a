import { inPhoneApp } from './app';

export async function copyText(text: string): Promise<void> {
  // Browsers allow this only right after a tap, so nothing may be awaited before it.
  if (!inPhoneApp()) return navigator.clipboard.writeText(text);
  const { Clipboard } = await import('@capacitor/clipboard');
  await Clipboard.write({ string: text });
}
