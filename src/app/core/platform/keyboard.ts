import { inPhoneApp } from './app';

/** Calls `hear` whenever the phone's keyboard is about to show; a computer has none. Ends with the answered function. */
export async function onKeyboard(hear: () => void): Promise<() => void> {
  if (!inPhoneApp()) return () => {};
  const { Keyboard } = await import('@capacitor/keyboard');
  const listener = await Keyboard.addListener('keyboardWillShow', hear);
  return () => void listener.remove();
}
