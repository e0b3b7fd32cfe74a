import { RecordForm } from './record-form';

const opening = { isOpen: true, greeting: 'Hello', address: { city: '' } };

it('saves what was typed and what the record lacks, but not what a colleague may have changed', () => {
  const form = new RecordForm<typeof opening>();
  form.show(structuredClone(opening), { isOpen: true, greeting: 'Hello' });
  form.values()!.greeting = 'Welcome';
  const changes = form.changes();
  expect(changes).toEqual({ greeting: 'Welcome', address: { city: '' } });
  // The answer got lost: the store may have it.
  form.values()!.greeting = 'Hello';
  expect(form.changes()).toMatchObject({ greeting: 'Hello' });
  form.saved(form.changes());
  expect(form.changes()).toEqual({});
  form.values()!.address.city = 'Pune';
  expect(form.changes()).toEqual({ address: { city: 'Pune' } });
});

it('shows the record as it is by now, unless something was typed', () => {
  const form = new RecordForm<typeof opening>();
  form.show(structuredClone(opening));
  form.show({ ...structuredClone(opening), isOpen: false });
  expect(form.values()).toMatchObject({ isOpen: false });
  form.values()!.address.city = 'Pune';
  form.show(structuredClone(opening));
  expect(form.values()).toMatchObject({ isOpen: false, address: { city: 'Pune' } });
});
