import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';

/** Rows are drawn in turn, and a list may be short only until the last one stands. */
const untilDrawn = 300;

/**
 * Has a list go on while its end is on the screen. Ionic asks for more only when somebody scrolls, and a list that
 * doesn't fill the screen can't be scrolled. What has brought no further rows isn't asked for again.
 */
@Directive({ selector: 'ion-infinite-scroll' })
export class FillScreen {
  constructor() {
    const { nativeElement: end } = inject<ElementRef<HTMLElement>>(ElementRef);
    let hasNewRows = true;
    let pause: ReturnType<typeof setTimeout> | undefined;
    const look = async () => {
      const list = await end.closest('ion-content')?.getScrollElement();
      if (hasNewRows) list?.dispatchEvent(new Event('scroll'));
    };
    const changes = new MutationObserver((all) => {
      hasNewRows ||= all.some(({ target, addedNodes }) => target !== end && addedNodes.length > 0);
      clearTimeout(pause);
      pause = setTimeout(() => void look(), untilDrawn);
    });
    end.addEventListener('ionInfinite', () => (hasNewRows = false));
    // Its class tells when more was asked for and has come.
    changes.observe(end, { attributeFilter: ['class'] });
    queueMicrotask(() => changes.observe(end.parentElement!, { childList: true, subtree: true }));
    inject(DestroyRef).onDestroy(() => {
      changes.disconnect();
      clearTimeout(pause);
    });
  }
}
