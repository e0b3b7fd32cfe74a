import { inPhoneApp } from './app';

export async function copyText(text: string): Promise<void> {
  // A browser copies only right after the tap.
  if (!inPhoneApp()) return navigator.clipboard.writeText(text);
  const { Clipboard } = await import('@capacitor/clipboard');
  await Clipboard.write({ string: text });
}
