import { computed, signal } from '@angular/core';

/**
 * A long list that is rendered only as far as the user has scrolled, because rendering all rows would block scrolling. Repeat its
 * `rows` with `*appRows`, and place `app-list-end` below: it renders more when the end comes near.
 */
export class RenderedRows<T> {
  private readonly count = signal(0);
  readonly rows = computed(() => this.list().slice(0, this.count() || this.atOnce));
  readonly isComplete = computed(() => this.rows().length === this.list().length);
  readonly isEmpty = computed(() => this.list().length === 0);

  /** `atOnce` is the number of rows that fill the first screen. */
  constructor(
    private readonly list: () => readonly T[],
    private readonly atOnce: number,
  ) {}

  /** Adds a few rows, so that they can be rendered within one frame. */
  renderMore(): void {
    this.count.set(this.rows().length + Math.ceil(this.atOnce / 4));
  }

  /** Renders the list down to this row, so that the screen can scroll to it. */
  renderUpTo(row: T): void {
    this.count.set(Math.max(this.rows().length, this.list().indexOf(row) + 1));
  }
}
