import { computed, signal } from '@angular/core';
import { Answer } from './answer';
import type { Part } from './parts';

/** What the store finds for the text in a search field, part by part. */
export class StoreSearch<T> {
  readonly text = signal('');
  /** Something is typed, and what was found stands in the place of the list. */
  readonly isActive = computed(() => this.text().trim() !== '');

  private readonly answer: Answer<Part<T>>;
  readonly value = computed(() => this.answer.value()?.found);
  readonly isWhole = computed(() => !this.answer.value()?.more);
  readonly hasFailed = computed(() => this.answer.hasFailed());

  constructor(find: (text: string) => Promise<Part<T>>) {
    this.answer = new Answer(() => find(this.text().trim()));
  }

  type(text: string): void {
    this.text.set(text);
    if (this.isActive()) void this.load();
    else this.answer.value.set(undefined);
  }

  load(): Promise<void> {
    return this.answer.load();
  }

  /** Without an answer, whoever scrolls on asks again. */
  readonly more = async (): Promise<void> => {
    const before = this.answer.value();
    const next = await before?.more?.().catch(() => undefined);
    // Something else may have been found meanwhile.
    if (!before || !next || before !== this.answer.value()) return;
    this.answer.value.set({ ...next, found: [...before.found, ...next.found] });
  };
}
