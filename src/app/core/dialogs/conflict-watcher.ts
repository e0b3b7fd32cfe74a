import { DestroyRef, inject } from '@angular/core';
import { type OnConflict, SharedService } from './shared.service';

/**
 * Watches the record that a screen or a dialog works on. If somebody else finishes or cancels it first, open questions close, the
 * user reads why, and `onConflict` runs. Create it in a field initializer: it needs an injection context.
 */
export class ConflictWatcher {
  private readonly shared = inject(SharedService);
  private stopListening = () => {};

  constructor(
    private readonly startListening: (reportConflict: OnConflict) => () => void,
    private readonly onConflict: () => unknown,
  ) {
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  start(): void {
    this.stop();
    this.stopListening = this.startListening((reason) => {
      this.stop();
      void this.shared.presentConflict(reason, this.onConflict);
    });
  }

  stop(): void {
    this.stopListening();
    this.stopListening = () => {};
  }

  /** Stops watching while `work` runs, so that users aren't told about their own change. Returns whether the work succeeded. */
  async pauseDuring(work: () => Promise<boolean>): Promise<boolean> {
    this.stop();
    const isDone = await work();
    if (!isDone) this.start();
    return isDone;
  }
}
