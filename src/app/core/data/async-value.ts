import { signal } from '@angular/core';
import { type LoadFailure, loadFailureFrom } from './load-failure';

/** What a screen asks of the store when it is opened. The last answer stays on the screen until there is a newer one. */
export class AsyncValue<T> {
  readonly value = signal<T | undefined>(undefined);
  readonly hasFailed = signal<LoadFailure | false>(false);
  /** What is shown is a beginning, and the rest on its way. */
  readonly isPart = signal(false);
  private asked = 0;

  /** `ask` may show a beginning before all is there. */
  constructor(private readonly ask: (begin: (part: T) => void) => Promise<T>) {}

  async load(): Promise<void> {
    const turn = ++this.asked;
    this.hasFailed.set(false);
    const begin = (part: T) => {
      if (turn !== this.asked || (this.value() !== undefined && !this.isPart())) return;
      this.value.set(part);
      this.isPart.set(true);
    };
    const answer = await this.ask(begin).then(
      (value) => ({ value }),
      (error: unknown) => ({ failure: loadFailureFrom(error) }),
    );
    // The person may have asked for something else meanwhile.
    if (turn !== this.asked) return;
    if ('failure' in answer) return this.hasFailed.set(answer.failure);
    this.value.set(answer.value);
    this.isPart.set(false);
  }

  /** What is still on its way comes too late. */
  clear(): void {
    this.asked++;
    this.value.set(undefined);
  }
}
