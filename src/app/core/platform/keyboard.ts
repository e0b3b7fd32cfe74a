import { inPhoneApp } from './app';

/** Calls `onChange` whenever the phone's keyboard is about to open; never on a computer. Returns a function that stops it. */
export async function onKeyboardOpen(onChange: () => void): Promise<() => void> {
  if (!inPhoneApp()) return () => {};
  const { Keyboard } = await import('@capacitor/keyboard');
  const listener = await Keyboard.addListener('keyboardWillShow', onChange);
  return () => void listener.remove();
}
