import type { ToastOptions } from '@ionic/core';

/**
 * Returns where a toast appears: on the bar at the foot of the screen, since what has changed shows at the top. It comes from
 * the top while an element of the class `keep-clear` is on the screen, such as a list of payment methods.
 */
export function toastPlace(): Pick<ToastOptions, 'position' | 'positionAnchor'> {
  if (visible('.keep-clear').length > 0) {
    return { position: 'top', positionAnchor: visible('ion-header').at(-1) };
  }
  const [bar] = visible('ion-footer, ion-tab-bar').toSorted((one, other) => top(one) - top(other));
  return { position: 'bottom', positionAnchor: bar };
}

const top = (element: HTMLElement) => element.getBoundingClientRect().top;

const visible = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => element.offsetParent && !element.closest('.ion-page-hidden'),
  );
