import { Component, computed, input } from '@angular/core';

/** An address doesn't take the punctuation of its sentence along. */
const address =
  /(\b(?:https?|ftp|file):\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|]|(?<!\/)www\.\S+(?:\b|$))/gim;

/** A note as it was typed, its web addresses as links. */
@Component({
  selector: 'app-linked-text',
  template: `
    @for (part of parts(); track $index) {
      @if (part.link) {
        <a target="_blank" rel="noopener" [href]="part.link">{{ part.text }}</a>
      } @else {
        <span>{{ part.text }}</span>
      }
    }
  `,
  styles: ':host { white-space: pre-line; overflow-wrap: anywhere; }',
})
export class LinkedTextComponent {
  readonly text = input.required<string>();

  /** Every second part is an address. */
  protected readonly parts = computed(() =>
    this.text()
      .split(address)
      .map((text, position) => ({
        text,
        link: position % 2 === 1 && (/^www/i.test(text) ? `http://${text}` : text),
      })),
  );
}
