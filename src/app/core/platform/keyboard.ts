import { inPhoneApp } from './app';

/** Calls `hear` whenever the phone's keyboard is about to open; never on a computer. Returns a function that stops it. */
export async function onKeyboard(hear: () => void): Promise<() => void> {
  if (!inPhoneApp()) return () => {};
  const { Keyboard } = await import('@capacitor/keyboard');
  const listener = await Keyboard.addListener('keyboardWillShow', hear);
  return () => void listener.remove();
}
