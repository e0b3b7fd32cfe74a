import { changedFields, formValues } from './form-values';

it('starts a form with what is stored, and leaves out what the form does not know', () => {
  const opening = { name: 'New', limit: 5, active: true, hint: '' };
  const stored = { name: null, limit: 0, active: false, secret: 'kept elsewhere' };
  expect(formValues(opening, stored)).toEqual({ name: 'New', limit: 0, active: false, hint: '' });
});

it('writes only what was changed, also when a field was emptied', () => {
  const before = { name: '', stock: '5', tax: 5, rows: [{ price: 1 }] };
  const changes = changedFields<object>(before, {
    ...before,
    name: 'Tea',
    tax: undefined,
    rows: [{ price: 1 }],
  });
  expect(changes).toStrictEqual({ name: 'Tea', tax: undefined });
});
