import { unhideScreenAfterDialogs } from './screen-readers';

it('shows the screen to screen readers again when all dialogs are closed, even if two overlap', () => {
  document.body.innerHTML = '<ion-router-outlet></ion-router-outlet><i></i><b></b>';
  const [screen, one, other] = document.body.children as unknown as [Element, Element, Element];
  const tell = (dialog: Element, event: string) =>
    dialog.dispatchEvent(new Event(event, { bubbles: true }));
  unhideScreenAfterDialogs();
  tell(one, 'ionAlertWillPresent');
  tell(other, 'ionLoadingWillPresent');
  screen.setAttribute('aria-hidden', 'true');
  tell(one, 'ionAlertWillDismiss');
  expect(screen.getAttribute('aria-hidden')).toBe('true');
  tell(other, 'ionLoadingWillDismiss');
  expect(screen.hasAttribute('aria-hidden')).toBe(false);
});
