import { DestroyRef, inject } from '@angular/core';
import { type OnConflict, SharedService } from './shared.service';

/**
 * For a screen or a dialog where one thing is done that others may do first, or make pointless: then what is asked there closes,
 * and the person reads why before they `leave`. For a field.
 */
export class ConflictWatcher {
  private readonly shared = inject(SharedService);
  private end = () => {};

  constructor(
    private readonly follow: (gone: OnConflict) => () => void,
    private readonly leave: () => unknown,
  ) {
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  start(): void {
    this.stop();
    this.end = this.follow((why) => {
      this.stop();
      void this.shared.presentGone(why, this.leave);
    });
  }

  stop(): void {
    this.end();
    this.end = () => {};
  }

  /** What the person does here is no news to them. Answers whether it was done. */
  async during(work: () => Promise<boolean>): Promise<boolean> {
    this.stop();
    const isDone = await work();
    if (!isDone) this.start();
    return isDone;
  }
}
