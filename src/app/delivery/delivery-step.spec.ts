import { type DeliveryStep, checkStep } from './delivery-step';

const start: DeliveryStep = { status: 'Dispatched', deliveryStatus: 'inProgress' };
const finish: DeliveryStep = { status: 'Delivered', deliveryStatus: 'delivered' };
const giveBack: DeliveryStep = { deliveryStatus: 'rejected' };

it.each([
  ['a start', 'Confirmed', 'notStarted', 'dev', start, 'open'],
  ['a start of what the store has sent', 'Dispatched', 'notStarted', 'dev', start, 'open'],
  ['a start that was written before', 'Dispatched', 'inProgress', 'dev', start, 'done'],
  ['a start of a cancelled order', 'Cancelled', 'notStarted', 'dev', start, 'lost'],
  ["a start of another agent's order", 'Confirmed', 'notStarted', 'divya', start, 'lost'],
  ['a finish', 'Dispatched', 'inProgress', 'dev', finish, 'open'],
  ['a finish that was written before', 'Delivered', 'delivered', 'dev', finish, 'done'],
  ['a finish of a returned order', 'Returned', 'delivered', 'dev', finish, 'lost'],
  ['a refusal', 'Confirmed', 'notStarted', 'dev', giveBack, 'open'],
  ["a refusal of another agent's order", 'Confirmed', 'notStarted', 'divya', giveBack, 'lost'],
] as const)('%s', (_case, status, deliveryStatus, deliveryAgentId, step, state) => {
  expect(checkStep({ status, deliveryStatus, deliveryAgentId }, 'dev', step)).toBe(state);
});
