import { computed, signal } from '@angular/core';
import { LazyList } from './lazy-list';
import type { ListPart } from './list-part';

/** The results of a search field, which the server finds. Use it if the screen shows them in place of its list. */
export class ServerSearch<T> extends LazyList<T> {
  readonly text = signal('');
  /** Whether something is typed: the results are then shown instead of the list. */
  readonly isActive = computed(() => this.text().trim() !== '');

  constructor(find: (text: string) => Promise<ListPart<T>>) {
    super(() => find(this.text().trim()));
  }

  setText(text: string): void {
    this.text.set(text);
    if (this.isActive()) void this.load();
    else this.clear();
  }
}
