interface Icon extends HTMLElement {
  componentWillLoad?: (this: Icon) => void;
}

/** Icons stand beside a text or in a button with a name: screen readers pass over all that have no label of their own. */
export async function quietIcons(): Promise<void> {
  // As it was registered: the program can hold a second copy of the class.
  const icon: Icon = (await customElements.whenDefined('ion-icon')).prototype;
  const load = icon.componentWillLoad;
  icon.componentWillLoad = function () {
    if (!this.hasAttribute('aria-label')) this.setAttribute('aria-hidden', 'true');
    load?.call(this);
  };
}
