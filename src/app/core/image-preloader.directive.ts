import { DestroyRef, Directive, ElementRef, type OnChanges, inject, input } from '@angular/core';

const placeholder = 'assets/img/img-preloader.png';

/** Whether the picture can be had. It shows at once from then on. */
export const isLoaded = (address: string): Promise<boolean> =>
  new Promise((resolve) => {
    const picture = new Image();
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = address;
  });

/**
 * Shows a placeholder until the picture has arrived, and for good when it doesn't. Loads it when it comes near: the browser's
 * own `loading="lazy"` fetches a slow phone's pictures from some screens away, before those that are seen.
 */
@Directive({ selector: 'img[img-preloader]' })
export class ImagePreloader implements OnChanges {
  readonly address = input.required<string | undefined>({ alias: 'img-preloader' });
  private readonly picture: HTMLImageElement = inject(ElementRef).nativeElement;
  private near?: IntersectionObserver;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.near?.disconnect());
  }

  ngOnChanges(): void {
    this.near?.disconnect();
    const address = this.address();
    // The old picture stays until another one has arrived.
    if (!address || !this.picture.src) this.picture.src = placeholder;
    if (!address) return;
    if (!('IntersectionObserver' in window)) return void this.load(address);
    this.near = new IntersectionObserver(
      (entries, near) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        near.disconnect();
        void this.load(address);
      },
      // The first margin is for the page, the second for the scrolling part of a screen.
      { rootMargin: '400px', scrollMargin: '400px' },
    );
    this.near.observe(this.picture);
  }

  private async load(address: string): Promise<void> {
    if ((await isLoaded(address)) && address === this.address()) this.picture.src = address;
  }
}
