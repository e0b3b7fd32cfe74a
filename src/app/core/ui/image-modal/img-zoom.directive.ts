import { Directive, inject, input } from '@angular/core';
import { Dialogs } from '../../dialogs/dialogs';
import { LabelService } from '../../language/label.service';

/** Put this on a button around a picture: a tap shows it on the whole screen, alone or as one of several. */
@Directive({
  selector: 'button[imgZoom]',
  host: { type: 'button', '[attr.aria-label]': 'label', '(click)': 'open()' },
})
export class ImgZoom {
  private readonly dialogs = inject(Dialogs);

  readonly imgZoom = input.required<string | { url?: string }[]>();
  /** The position of the first picture to show, if there are several. */
  readonly index = input(0);

  protected readonly label = inject(LabelService).text('SHARED.view');

  protected open(): void {
    const pictures = this.imgZoom();
    const imgs = typeof pictures === 'string' ? [{ url: pictures }] : pictures;
    const componentProps = { imgs, index: this.index() };
    void this.dialogs.open(import('./image-modal.page'), componentProps, 'photo-modal-class');
  }
}
