import { computed, signal } from '@angular/core';
import { PartedList } from './parted-list';
import type { ListPart } from './list-part';

/** What the store finds for the text in a search field. */
export class StoreSearch<T> extends PartedList<T> {
  readonly text = signal('');
  /** Something is typed, and what was found stands in the place of the list. */
  readonly isActive = computed(() => this.text().trim() !== '');

  constructor(find: (text: string) => Promise<ListPart<T>>) {
    super(() => find(this.text().trim()));
  }

  type(text: string): void {
    this.text.set(text);
    if (this.isActive()) void this.load();
    else this.clear();
  }
}
