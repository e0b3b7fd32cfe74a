import { computed, signal } from '@angular/core';
import { valueKeptAfterSignOut } from '../stored-value';

/** The code of the app's current language. Templates that read it are updated when it changes. */
export const language = signal('en');

/** Whether a language is written from right to left. */
export const isRtlLanguage = (code: string): boolean => ['ar', 'fa', 'sd', 'ur'].includes(code);

export const isRightToLeft = computed(() => isRtlLanguage(language()));

/** Keeps the direction of an amount, a date or a name inside a sentence that runs the other way. Templates can use `<bdi>`. */
export const isolateDirection = (text: string): string =>
  text && isRightToLeft() ? `\u2068${text}\u2069` : text;

/** The code of the language that the user has chosen. */
export const storedAppLang = valueKeptAfterSignOut<string>('appLang');
