import { editableSlots } from './delivery-settings';

const window = { start: '09:00 AM', end: '11:00 AM' };
const slot = { ...window, active: true, orderLimit: 3, orderCreated: 2 };

it('keeps the stored slots that are still offered, and adds new ones as closed', () => {
  const gone = { start: '11:00 AM', end: '12:00 PM' };
  const added = { start: '11:00 AM', end: '01:00 PM' };
  const fresh = { ...added, active: false, orderLimit: 0, orderCreated: 0 };
  expect(editableSlots([added, window], [{ ...slot, ...gone }, slot])).toEqual([slot, fresh]);
  expect(editableSlots([added])).toEqual([fresh]);
});
