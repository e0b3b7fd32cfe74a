import { DestroyRef, Directive, ElementRef, type OnChanges, inject, input } from '@angular/core';

const none = 'assets/img/img-preloader.png';
/** One transparent pixel, through which the grey of the frame is visible. */
const waiting = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** Loads a picture, and returns whether that was possible. The browser can then show it at once. */
export const isLoaded = (address: string): Promise<boolean> =>
  new Promise((resolve) => {
    const picture = new Image();
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = address;
  });

/** Replaces every picture that can't be loaded by a placeholder. Browsers would show a broken frame. */
export function replaceMissingPictures(): void {
  const replace = ({ target }: Event) => {
    const isPicture = target instanceof HTMLImageElement;
    if (isPicture && target.getAttribute('src') !== none) target.src = none;
  };
  // The error events of pictures don't bubble, so they have to be caught in the capture phase.
  document.addEventListener('error', replace, true);
}

/** Whether a picture that hasn't loaded yet is in the visible part of the screen. */
export const isPictureMissing = (): boolean =>
  Array.from(document.images).some((picture) => {
    if (picture.src !== waiting) return false;
    const { top, right, bottom, left } = picture.getBoundingClientRect();
    return top < innerHeight && bottom > 0 && left < innerWidth && right > 0;
  });

/**
 * Shows a picture once it has loaded, and a placeholder if there is none. Loads it when it comes near the screen. The browser's
 * own `loading="lazy"` would load pictures from far below on a slow phone, before the visible ones.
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
    if (!address) {
      this.picture.src = none;
      return;
    }
    // Keep the old picture until the new one has loaded.
    if (!this.picture.src) this.picture.src = waiting;
    if (!('IntersectionObserver' in window)) return void this.load(address);
    this.near = new IntersectionObserver(
      (entries, near) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        near.disconnect();
        void this.load(address);
      },
      // The first margin applies to the page, the second one to scrolling elements within it.
      { rootMargin: '400px', scrollMargin: '400px' },
    );
    this.near.observe(this.picture);
  }

  private async load(address: string): Promise<void> {
    const hasCome = await isLoaded(address);
    if (address !== this.address()) return;
    if (hasCome) this.picture.src = address;
    else if (this.picture.src === waiting) this.picture.src = none;
  }
}
