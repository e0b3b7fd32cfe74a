import { DestroyRef, inject, signal } from '@angular/core';
import { Bus } from '../bus';

/**
 * What a screen shows as it changes: from `load` on until it calls `stop`, is gone, or the person signs out. What was there
 * last stays on the screen until there is something newer. For a field.
 */
export class LiveValue<T> {
  readonly value = signal<T | undefined>(undefined);
  /** Undefined as long as nobody knows: without a network the store just doesn't answer. */
  readonly hasFailed = signal<true | undefined>(undefined);
  private end = () => {};

  /** `follow` tells nothing when there is nothing to tell, or the store can't be reached, and answers how to end it. */
  constructor(private readonly follow: (hear: (value: T | undefined) => void) => () => void) {
    const end = inject(Bus).subscribe({ 'auth:logout': () => this.stop() });
    inject(DestroyRef).onDestroy(() => {
      end();
      this.stop();
    });
  }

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
