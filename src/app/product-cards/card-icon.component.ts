import {
  Component,
  ElementRef,
  type OnChanges,
  ViewEncapsulation,
  inject,
  input,
} from '@angular/core';

/**
 * An icon on a product card. `ion-icon` has a style sheet in each element, and the browser checks all of them whenever one is
 * added: with thousands of products, that takes longer than drawing the cards.
 */
@Component({
  selector: 'app-card-icon',
  template: '',
  styles: `
    app-card-icon {
      display: inline-block;
      width: 1em;
      height: 1em;
      fill: currentColor;
      stroke: currentColor;
    }
    app-card-icon svg {
      display: block;
    }
    app-card-icon .ionicon-fill-none {
      fill: none;
    }
    app-card-icon .ionicon-stroke-width {
      stroke-width: 32px;
    }
  `,
  encapsulation: ViewEncapsulation.None,
  host: { 'aria-hidden': 'true' },
})
export class CardIconComponent implements OnChanges {
  /** SVG data from `ionicons/icons`. */
  readonly icon = input.required<string>();
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  ngOnChanges(): void {
    this.element.innerHTML = this.icon().slice(this.icon().indexOf('<svg'));
  }
}
