import { signal } from '@angular/core';
import { initialFormValues, keepUnofferedIds, stayTrue } from './form-values';

it('starts a form with the stored values, without fields that the form does not have', () => {
  const opening = { name: 'New', limit: 5, active: true, hint: '' };
  const stored = { name: null, limit: 0, active: false, secret: 'kept elsewhere' };
  expect(initialFormValues(opening, stored)).toEqual({
    name: 'New',
    limit: 0,
    active: false,
    hint: '',
  });
});

it('lets a form change its values without changing the defaults', () => {
  const none = { min: null as number | null };
  const opening = { days: none, weeks: none };
  initialFormValues(opening).days.min = 7;
  expect(initialFormValues(opening)).toEqual({ days: { min: null }, weeks: { min: null } });
  const form = initialFormValues(opening);
  form.days.min = 7;
  expect(form.weeks).toEqual({ min: null });
});

it('keeps what a list does not offer when something else is chosen from it', () => {
  expect(keepUnofferedIds(['hidden', 'tea'], ['tea', 'rice'], ['rice'])).toEqual([
    'hidden',
    'rice',
  ]);
});

it('keeps a section when its own switch is turned off', () => {
  const deal = signal<{ isAllowed?: boolean }>({});
  const isShown = stayTrue(() => deal().isAllowed);
  const states = [undefined, true, false].map((isAllowed) => {
    deal.set({ isAllowed });
    return isShown();
  });
  expect(states).toEqual([false, true, true]);
});
