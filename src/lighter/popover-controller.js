// `provideIonicAngular` provides this controller to every app. This app opens no popovers with it: select fields bring their own.
export class PopoverController {
  create() {
    throw new Error(
      "src/lighter/popover-controller.js stands in for Ionic's popovers: take it out of angular.json.",
    );
  }
}
