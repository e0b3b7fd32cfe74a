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

interface SearchBar extends HTMLElement {
  componentDidLoad?: (this: SearchBar) => void;
}

/** Ionic calls every search "search text", in English. Without that it has the name of its placeholder. */
export async function nameSearches(clear: () => string): Promise<void> {
  const bar: SearchBar = (await customElements.whenDefined('ion-searchbar')).prototype;
  const load = bar.componentDidLoad;
  bar.componentDidLoad = function () {
    this.querySelector('input')?.removeAttribute('aria-label');
    this.querySelector('.searchbar-clear-button')?.setAttribute('aria-label', clear());
    load?.call(this);
  };
}

/** Screen readers begin with a dialog's name: its title, or what it asks. Both stand before it is shown. */
export function nameDialogs(): void {
  document.addEventListener('ionModalWillPresent', ({ target }) => {
    const modal = target as HTMLIonModalElement;
    const title = modal.querySelector('h1, h2, [role=heading]')?.textContent;
    const dialog = modal.shadowRoot?.querySelector('[role=dialog]');
    if (title) dialog?.setAttribute('aria-label', title.trim());
  });
  document.addEventListener('ionAlertWillPresent', ({ target }) => {
    const alert = target as HTMLIonAlertElement;
    const message = alert.querySelector('.alert-message')?.textContent;
    const dialog = alert.querySelector('[role=alertdialog]');
    if (!alert.header && message) dialog?.setAttribute('aria-label', message);
  });
  // Holds the choices of a field.
  const namePopover = ({ target }: Event) => {
    const popover = target as HTMLIonPopoverElement;
    popover.role = 'dialog';
    const field = document.querySelector('ion-select.select-expanded');
    popover.ariaLabel = field?.shadowRoot?.querySelector('button')?.ariaLabel ?? null;
    // It holds one group, no rows of its own.
    popover.querySelector('ion-list:has(> ion-radio-group)')?.setAttribute('role', 'none');
  };
  document.addEventListener('ionPopoverWillPresent', namePopover);
  // On a slow phone the field has only opened by now.
  document.addEventListener('ionPopoverDidPresent', namePopover);
}

declare global {
  interface Window {
    Ionic: { config: { set(name: string, value: unknown): void } };
  }
}

/** Who can't see a screen that opens begins with its title. The first one has no need of it, and would stand later. */
export function beginWithTitles(): void {
  window.Ionic.config.set('focusManagerPriority', ['heading', 'banner', 'content']);
}

const dialogs = ['Alert', 'ActionSheet', 'Loading', 'Modal', 'Popover'];

/**
 * While a dialog is open, Ionic hides the screen behind it from screen readers. It takes one that is still closing for an
 * open one: when another closes meanwhile, the screen would stay hidden for good.
 */
export function showScreenAgain(): void {
  const open = new Set<EventTarget | null>();
  const isOpen = (dialog: EventTarget | null) => (dialog as HTMLElement).isConnected;
  for (const kind of dialogs) {
    document.addEventListener(`ion${kind}WillPresent`, ({ target }) => open.add(target));
    document.addEventListener(`ion${kind}WillDismiss`, ({ target }) => {
      open.delete(target);
      if ([...open].some(isOpen)) return;
      document.querySelector('ion-router-outlet')?.removeAttribute('aria-hidden');
      document.body.classList.remove('backdrop-no-scroll');
    });
  }
}
