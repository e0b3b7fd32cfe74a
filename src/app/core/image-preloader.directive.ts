import { DestroyRef, Directive, ElementRef, type OnInit, inject, input } from '@angular/core';

const placeholder = 'assets/img/img-preloader.png';

/** Shows a placeholder until the picture has arrived, and for good when it doesn't. Loads it when it comes near. */
@Directive({ selector: 'img[img-preloader]' })
export class ImagePreloader implements OnInit {
  readonly address = input.required<string | undefined>({ alias: 'img-preloader' });
  private readonly picture: HTMLImageElement = inject(ElementRef).nativeElement;
  private readonly destroyed = inject(DestroyRef);

  ngOnInit(): void {
    this.picture.src = placeholder;
    const address = this.address();
    if (!address) return;
    if (!('IntersectionObserver' in window)) return this.load(address);
    const near = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        near.disconnect();
        this.load(address);
      },
      // The first margin is for the page, the second for the scrolling part of a screen.
      { rootMargin: '400px', scrollMargin: '400px' },
    );
    near.observe(this.picture);
    this.destroyed.onDestroy(() => near.disconnect());
  }

  private load(address: string): void {
    const loading = new Image();
    loading.onload = () => (this.picture.src = address);
    loading.src = address;
  }
}
