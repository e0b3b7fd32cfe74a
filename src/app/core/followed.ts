import { signal } from '@angular/core';

/**
 * What a screen shows as it changes: from when it is entered, which calls `load`, until it is left, which calls `stop`.
 * What was there last stays on the screen until there is something newer.
 */
export class Followed<T> {
  readonly value = signal<T | undefined>(undefined);
  /** Undefined as long as nobody knows: without a network the store just doesn't answer. */
  readonly hasFailed = signal<true | undefined>(undefined);
  private end = () => {};

  /** `follow` tells nothing when there is nothing to tell, or the store can't be reached, and answers how to end it. */
  constructor(private readonly follow: (hear: (value: T | undefined) => void) => () => void) {}

  load(): void {
    this.end();
    this.hasFailed.set(undefined);
    this.end = this.follow((value) => {
      if (value !== undefined) this.value.set(value);
      this.hasFailed.set(value === undefined || undefined);
    });
  }

  stop(): void {
    this.end();
  }
}
