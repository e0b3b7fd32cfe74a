import { showScreenAgain } from './screen-readers';

it('a screen is read again once no dialog is open, however two of them have met', () => {
  document.body.innerHTML = '<ion-router-outlet></ion-router-outlet><i></i><b></b>';
  const [screen, one, other] = document.body.children as unknown as [Element, Element, Element];
  const tell = (dialog: Element, event: string) =>
    dialog.dispatchEvent(new Event(event, { bubbles: true }));
  showScreenAgain();
  tell(one, 'ionAlertWillPresent');
  tell(other, 'ionLoadingWillPresent');
  screen.setAttribute('aria-hidden', 'true');
  tell(one, 'ionAlertWillDismiss');
  expect(screen.getAttribute('aria-hidden')).toBe('true');
  tell(other, 'ionLoadingWillDismiss');
  expect(screen.hasAttribute('aria-hidden')).toBe(false);
});
