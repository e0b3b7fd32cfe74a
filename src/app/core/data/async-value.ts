import { signal } from '@angular/core';
import { type LoadFailure, loadFailureFrom } from './load-failure';

/**
 * Data that a screen loads when it opens. `value` keeps the last result until a newer one arrives. For data that has to change
 * while the screen is open, use `LiveValue` or `LiveList`.
 */
export class AsyncValue<T> {
  readonly value = signal<T | undefined>(undefined);
  readonly hasFailed = signal<LoadFailure | false>(false);
  /** Whether `value` is only the first part of the data and the rest is still loading. */
  readonly isPartial = signal(false);
  private requestNumber = 0;

  /** `loadValue` loads the data. It may call `showFirstPart` with a first part, which is shown while the rest loads. */
  constructor(private readonly loadValue: (showFirstPart: (part: T) => void) => Promise<T>) {}

  async load(): Promise<void> {
    const requestNumber = ++this.requestNumber;
    this.hasFailed.set(false);
    const showFirstPart = (part: T) => {
      if (requestNumber !== this.requestNumber || (this.value() !== undefined && !this.isPartial()))
        return;
      this.value.set(part);
      this.isPartial.set(true);
    };
    const result = await this.loadValue(showFirstPart).then(
      (value) => ({ value }),
      (error: unknown) => ({ failure: loadFailureFrom(error) }),
    );
    // `load` or `clear` was called meanwhile: ignore this result.
    if (requestNumber !== this.requestNumber) return;
    if ('failure' in result) return this.hasFailed.set(result.failure);
    this.value.set(result.value);
    this.isPartial.set(false);
  }

  /** Removes the value, and ignores results that are still loading. */
  clear(): void {
    this.requestNumber++;
    this.value.set(undefined);
  }
}
