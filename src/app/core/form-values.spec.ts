import { formValues } from './form-values';

it('starts a form with what is stored, and leaves out what the form does not know', () => {
  const opening = { name: 'New', limit: 5, active: true, hint: '' };
  const stored = { name: null, limit: 0, active: false, secret: 'kept elsewhere' };
  expect(formValues(opening, stored)).toEqual({ name: 'New', limit: 0, active: false, hint: '' });
});
