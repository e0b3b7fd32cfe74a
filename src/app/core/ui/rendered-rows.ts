import { computed, signal } from '@angular/core';

/**
 * A long list, of which only so much is drawn as has been scrolled to: all rows together would hold up the finger.
 * `app-list-end` stands below the rows, and goes on when it comes near.
 */
export class RenderedRows<T> {
  private readonly count = signal(0);
  readonly rows = computed(() => this.list().slice(0, this.count() || this.atOnce));
  readonly isComplete = computed(() => this.rows().length === this.list().length);
  readonly isEmpty = computed(() => this.list().length === 0);

  /** `atOnce` rows fill the first screen. */
  constructor(
    private readonly list: () => readonly T[],
    private readonly atOnce: number,
  ) {}

  /** Few enough for one frame. */
  more(): void {
    this.count.set(this.rows().length + Math.ceil(this.atOnce / 4));
  }

  /** As far as this row, which somebody is led to. */
  reach(row: T): void {
    this.count.set(Math.max(this.rows().length, this.list().indexOf(row) + 1));
  }
}
