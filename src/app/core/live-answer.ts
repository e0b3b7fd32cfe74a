import { DestroyRef, inject, signal } from '@angular/core';
import type { Unsubscribe } from 'firebase/firestore';
import { Bus } from './bus';

/** What a screen follows as long as it stands: asks as `Answer` does, and hears of each change. */
export class LiveAnswer<T> {
  readonly value = signal<T | undefined>(undefined);
  readonly hasFailed = signal(false);
  private stop: Unsubscribe = () => {};

  constructor(
    private readonly follow: (show: (value: T) => void, failed: () => void) => Unsubscribe,
  ) {
    const stop = () => this.stop();
    const end = inject(Bus).subscribe({ 'auth:logout': stop });
    inject(DestroyRef).onDestroy(() => {
      end();
      stop();
    });
  }

  load(): void {
    this.stop();
    this.hasFailed.set(false);
    this.stop = this.follow(
      (value) => this.value.set(value),
      () => this.hasFailed.set(true),
    );
  }
}
