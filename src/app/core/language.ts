import { computed, signal } from '@angular/core';

/** The code of the language that the app speaks. Whatever a template shows by it follows a change. */
export const language = signal('en');

export const isRightToLeft = computed(() => ['ar', 'fa', 'sd', 'ur'].includes(language()));

/** What has its own direction, as amounts, dates and names do, keeps it among words that run the other way; `<bdi>` for code. */
export const isolated = (text: string): string =>
  text && isRightToLeft() ? `\u2068${text}\u2069` : text;
