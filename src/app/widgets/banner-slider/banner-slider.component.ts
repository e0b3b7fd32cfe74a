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
import { BannerLinksService } from '../../page-records/banner-links.service';

const slideDuration = 5000;

type Slide = Pick<WidgetSlide, 'image' | 'link'>;

/** Shows banners one at a time, or two on a wide page. It moves on automatically, and starts again after the last one. */
@Component({
  selector: 'app-banner-slider',
  templateUrl: './banner-slider.component.html',
  styleUrl: './banner-slider.component.scss',
  imports: [ImagePreloader],
})
export class BannerSliderComponent {
  readonly banners = input.required<Slide[]>();
  readonly clicked = output<Slide>();

  /** The first banners are repeated at the end. When only copies are visible, the strip jumps back to the start unnoticed. */
  protected readonly slides = computed(() => {
    const banners = this.banners();
    return banners.length > 1 ? [...banners, ...banners.slice(0, 2)] : banners;
  });
  protected readonly current = signal(0);

  protected readonly links = inject(BannerLinksService);
  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private next?: ReturnType<typeof setTimeout>;

  constructor() {
    afterNextRender(() => {
      if (this.banners().length < 2) return;
      // A listener in the template would trigger change detection at every scroll event.
      this.strip().nativeElement.addEventListener('scroll', () => this.onScroll(), {
        passive: true,
      });
      this.restartTimer();
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.next));
  }

  private restartTimer(): void {
    clearTimeout(this.next);
    this.next = setTimeout(() => this.moveOn(), slideDuration);
  }

  private moveOn(): void {
    const direction = document.dir === 'rtl' ? -1 : 1;
    this.strip().nativeElement.scrollBy({
      left: direction * this.slideWidth(),
      behavior: 'smooth',
    });
    this.restartTimer();
  }

  private slideWidth(): number {
    return this.strip().nativeElement.firstElementChild!.clientWidth;
  }

  private onScroll(): void {
    const strip = this.strip().nativeElement;
    const position = Math.abs(strip.scrollLeft) / this.slideWidth();
    const count = this.banners().length;
    if (position > count - 0.01) strip.scrollTo({ left: 0, behavior: 'instant' });
    this.current.set(Math.round(position) % count);
    this.restartTimer();
  }
}
