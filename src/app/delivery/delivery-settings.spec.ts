import { type DeliverySlot, toEditedSlots, toStoredSlots } from './delivery-settings';

const [morning, noon] = [
  { start: '09:00 AM', end: '11:00 AM' },
  { start: '11:00 AM', end: '01:00 PM' },
];
const open = { active: true, orderLimit: null, orders: 0 };

it('opens the time slots that customers can choose, and stores an empty limit as none', () => {
  const limited = { ...morning, active: true, orderLimit: 3, orderCreated: 2 };
  const edited = toEditedSlots([noon, morning], [limited]);
  expect(edited).toEqual([
    { ...noon, ...open },
    { ...limited, orders: 2 },
  ]);
  expect(toStoredSlots(edited)).toEqual([{ ...noon, active: true }, limited]);
  expect(toStoredSlots([{ ...noon, ...open, orderLimit: 0 }])).toEqual([
    { ...noon, active: true, orderLimit: 0 },
  ]);
});

it("says nothing about the orders of a date as long as the server hasn't counted them", () => {
  const orders = (stored: DeliverySlot[]) => toEditedSlots([noon], stored)[0]!.orders;
  expect(orders([])).toBeUndefined();
  expect(orders([{ ...noon, active: true }])).toBeUndefined();
  expect(orders([{ ...noon, active: true, orderCreated: 0 }])).toBe(0);
});

it('shows the limits and orders of earlier time slots in those that have replaced them', () => {
  const earlier = { start: '08:00 AM', end: '10:00 AM', active: false, orderCreated: 2 };
  expect(toEditedSlots([morning, noon], [earlier])).toEqual([
    { ...morning, ...open, active: false, orders: 2 },
    { ...noon, ...open },
  ]);
});
