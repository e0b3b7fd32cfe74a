// Ionic's own controllers import the elements that they open, and every start would wait for these. Here,
// `core/start/after-first-screen.ts` loads the elements. A dialog that is opened earlier waits for them.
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

/** `provideIonicAngular` provides this one, so it needs no `ɵprov`. */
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
