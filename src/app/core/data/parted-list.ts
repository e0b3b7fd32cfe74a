import { computed } from '@angular/core';
import { AsyncValue } from './async-value';
import type { ListPart } from './list-part';

/** A list that is read part by part, as the person scrolls. */
export class PartedList<T> {
  private readonly answer: AsyncValue<ListPart<T>>;
  readonly value = computed(() => this.answer.value()?.found);
  readonly isComplete = computed(() => !this.answer.value()?.more);
  readonly hasFailed = computed(() => this.answer.hasFailed());

  constructor(read: () => Promise<ListPart<T>>) {
    this.answer = new AsyncValue(read);
  }

  load(): Promise<void> {
    return this.answer.load();
  }

  /** Without an answer, whoever scrolls on asks again. */
  readonly more = async (): Promise<void> => {
    const more = this.answer.value()?.more;
    const next = await more?.().catch(() => undefined);
    // All may have been read anew meanwhile.
    if (!next || this.answer.value()?.more !== more) return;
    this.answer.value.update((list) => ({ ...next, found: [...list!.found, ...next.found] }));
  };

  /** For what was changed on this screen. */
  show(found: T[]): void {
    this.answer.value.update((list) => ({ ...list, found }));
  }

  clear(): void {
    this.answer.clear();
  }
}
