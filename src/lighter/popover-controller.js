// The framework provides this to every app. Ours opens no popover of its own; lists to choose from bring theirs along.
export class PopoverController {
  create() {
    throw new Error(
      "src/lighter/popover-controller.js stands in for Ionic's popovers: take it out of angular.json.",
    );
  }
}
