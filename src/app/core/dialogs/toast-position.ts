import type { ToastOptions } from '@ionic/core';

/**
 * Returns where to show a toast: above the bar at the bottom of the screen, because changes show at the top. If a question, a
 * menu or an element with the class `keep-clear` is visible, such as a list of payment methods, the toast appears at the top.
 */
export function getToastPosition(): Pick<ToastOptions, 'position' | 'positionAnchor'> {
  if (findVisible('.keep-clear, ion-alert, ion-action-sheet').length > 0)
    return getPositionBelowHeader();
  const [bar] = findVisible('ion-footer, ion-tab-bar').toSorted(
    (one, other) => getTop(one) - getTop(other),
  );
  return { position: 'bottom', positionAnchor: bar };
}

/** Returns the place of a toast that stays for long, and mustn't cover the buttons and tabs at the bottom. */
export const getPositionBelowHeader = (): Pick<ToastOptions, 'position' | 'positionAnchor'> => ({
  position: 'top',
  positionAnchor: findVisible('ion-header').at(-1),
});

const getTop = (element: HTMLElement) => element.getBoundingClientRect().top;

const findVisible = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.offsetParent);
