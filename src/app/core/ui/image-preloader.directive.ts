import { DestroyRef, Directive, ElementRef, type OnChanges, inject, input } from '@angular/core';

const none = 'assets/img/img-preloader.png';
/** One clear pixel: the grey of the frame shows through it. */
const waiting = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** Whether the picture can be had. It shows at once from then on. */
export const isLoaded = (address: string): Promise<boolean> =>
  new Promise((resolve) => {
    const picture = new Image();
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = address;
  });

/** Browsers draw a torn frame in place of a picture that can't be had. */
export function replaceMissingPictures(): void {
  const replace = ({ target }: Event) => {
    const isPicture = target instanceof HTMLImageElement;
    if (isPicture && target.getAttribute('src') !== none) target.src = none;
  };
  // Such news don't rise to the document, but pass it on their way down.
  document.addEventListener('error', replace, true);
}

/** Whether somebody sees where a picture will be. */
export const isPictureMissing = (): boolean =>
  Array.from(document.images).some((picture) => {
    if (picture.src !== waiting) return false;
    const { top, right, bottom, left } = picture.getBoundingClientRect();
    return top < innerHeight && bottom > 0 && left < innerWidth && right > 0;
  });

/**
 * Shows the picture once it has arrived, and a placeholder when there is none. Loads it when it comes near: the browser's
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
    if (!address) {
      this.picture.src = none;
      return;
    }
    // The old picture stays until another one has arrived.
    if (!this.picture.src) this.picture.src = waiting;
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
    const hasCome = await isLoaded(address);
    if (address !== this.address()) return;
    if (hasCome) this.picture.src = address;
    else if (this.picture.src === waiting) this.picture.src = none;
  }
}
