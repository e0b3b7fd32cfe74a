import {
  Component,
  DestroyRef,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { ImagePreloader } from '../../core/ui/image-preloader.directive';
import type { WidgetSlide } from '../../page-records/widget';
import { Links } from '../../page-records/links.service';

const shownFor = 5000;

type Slide = Pick<WidgetSlide, 'image' | 'link'>;

/** Banners, one at a time. They move on by themselves, and after the last the first comes again. */
@Component({
  selector: 'app-banner-slider',
  templateUrl: './banner-slider.component.html',
  styleUrl: './banner-slider.component.scss',
  imports: [ImagePreloader],
})
export class BannerSliderComponent {
  readonly banners = input.required<Slide[]>();
  readonly clicked = output<Slide>();

  /** The first stands at the end once more: as soon as it fills the strip there, the strip goes back unseen. */
  protected readonly slides = computed(() => {
    const banners = this.banners();
    return banners.length > 1 ? [...banners, banners[0]] : banners;
  });
  protected readonly current = signal(0);

  protected readonly links = inject(Links);
  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private next?: ReturnType<typeof setTimeout>;

  constructor() {
    afterNextRender(() => {
      if (this.banners().length < 2) return;
      // Not in the template, which would be checked at every pixel.
      this.strip().nativeElement.addEventListener('scroll', () => this.moved(), { passive: true });
      this.rest();
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.next));
  }

  private rest(): void {
    clearTimeout(this.next);
    this.next = setTimeout(() => this.moveOn(), shownFor);
  }

  private moveOn(): void {
    const strip = this.strip().nativeElement;
    const forward = document.dir === 'rtl' ? -1 : 1;
    strip.scrollBy({ left: forward * strip.clientWidth, behavior: 'smooth' });
    this.rest();
  }

  private moved(): void {
    const strip = this.strip().nativeElement;
    const position = Math.abs(strip.scrollLeft) / strip.clientWidth;
    const count = this.banners().length;
    if (position > count - 0.01) strip.scrollTo({ left: 0, behavior: 'instant' });
    this.current.set(Math.round(position) % count);
    this.rest();
  }
}
