import { signal } from '@angular/core';

/** What a screen asks of the store when it is opened. The last answer stays on the screen until there is a newer one. */
export class Answer<T> {
  readonly value = signal<T | undefined>(undefined);
  readonly hasFailed = signal(false);
  private asked = 0;

  constructor(private readonly ask: () => Promise<T>) {}

  async load(): Promise<void> {
    const turn = ++this.asked;
    this.hasFailed.set(false);
    const answer = await this.ask().then(
      (value) => ({ value }),
      () => undefined,
    );
    // The person may have asked for something else meanwhile.
    if (turn !== this.asked) return;
    if (answer) this.value.set(answer.value);
    this.hasFailed.set(!answer);
  }
}
