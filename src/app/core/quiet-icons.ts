import { IonIcon } from 'ionicons/components/ion-icon.js';

interface Icon extends HTMLElement {
  componentWillLoad?: (this: Icon) => void;
}

/** Icons stand beside a text or in a button with a name: screen readers pass over all that have no label of their own. */
export function quietIcons(): void {
  const icon: Icon = IonIcon.prototype;
  const load = icon.componentWillLoad;
  icon.componentWillLoad = function () {
    if (!this.hasAttribute('aria-label')) this.setAttribute('aria-hidden', 'true');
    load?.call(this);
  };
}
