import { computed } from '@angular/core';
import { AsyncValue } from './async-value';
import type { ListPart } from './list-part';

/** A long list that loads more as the user scrolls. If the screen has to show changes at once, use `LiveList`. */
export class LazyList<T> {
  private readonly result: AsyncValue<ListPart<T>>;
  readonly value = computed(() => this.result.value()?.found);
  readonly isComplete = computed(() => !this.result.value()?.more);
  readonly hasFailed = computed(() => this.result.hasFailed());

  constructor(read: () => Promise<ListPart<T>>) {
    this.result = new AsyncValue(read);
  }

  load(): Promise<void> {
    return this.result.load();
  }

  /** Loads the next part. If that fails, it is tried again when the user scrolls on. */
  readonly loadMore = async (): Promise<void> => {
    const more = this.result.value()?.more;
    const nextPart = await more?.().catch(() => undefined);
    // Ignore this part if the whole list has been loaded again meanwhile.
    if (!nextPart || this.result.value()?.more !== more) return;
    this.result.value.update((list) => ({
      ...nextPart,
      found: [...list!.found, ...nextPart.found],
    }));
  };

  /** Replaces the shown records, after this screen has changed one. */
  show(records: T[]): void {
    this.result.value.update((list) => ({ ...list, found: records }));
  }

  clear(): void {
    this.result.clear();
  }
}
