// Ionic's own bring along the elements that they open, and every start would wait for these. Ours leave them to
// `core/start/after-first-screen.ts`: whoever opens something before they are there waits for them.
import { EnvironmentInjector, Injector, inject, ɵɵdefineInjectable } from '@angular/core';
import { AngularDelegate, OverlayBaseController } from '@ionic/angular/common';
import {
  alertController,
  loadingController,
  modalController,
  toastController,
} from '@ionic/core/components';

const inRoot = (factory) => ɵɵdefineInjectable({ providedIn: 'root', factory });

export class AlertController extends OverlayBaseController {
  static ɵprov = inRoot(() => new AlertController(alertController));
}

export class LoadingController extends OverlayBaseController {
  static ɵprov = inRoot(() => new LoadingController(loadingController));
}

export class ToastController extends OverlayBaseController {
  static ɵprov = inRoot(() => new ToastController(toastController));
}

/** The framework provides this one. */
export class ModalController extends OverlayBaseController {
  delegate = inject(AngularDelegate);
  injector = inject(Injector);
  environment = inject(EnvironmentInjector);

  constructor() {
    super(modalController);
  }

  create({ injector, ...options }) {
    const delegate = this.delegate.create(this.environment, this.injector, 'modal', injector);
    return super.create({ ...options, delegate });
  }
}
