import { computed, signal } from '@angular/core';

/** The code of the language that the app speaks. Whatever a template shows by it follows a change. */
export const language = signal('en');

/** Whether a language is written from right to left. */
export const isRtlLanguage = (code: string): boolean => ['ar', 'fa', 'sd', 'ur'].includes(code);

export const isRightToLeft = computed(() => isRtlLanguage(language()));

/** What has its own direction, as amounts, dates and names do, keeps it among words that run the other way; `<bdi>` for code. */
export const isolateDirection = (text: string): string =>
  text && isRightToLeft() ? `\u2068${text}\u2069` : text;
