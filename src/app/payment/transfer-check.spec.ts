import type { RecordWithPayment } from './payment-notes';
import { getTransferQuestion } from './transfer-check.component';

const lateTransfer = { details: { amount: 100 } };

it.each<[string, RecordWithPayment, string]>([
  ['a transfer to check', { payment: { completed: true, mode: 'custom' } }, 'arrived_sure_msg'],
  [
    'a transfer that was reported again',
    { payment: { completed: true, mode: 'custom' }, lateTransfer },
    'arrived_sure_msg',
  ],
  [
    'a missing transfer for an unpaid order',
    { payment: { completed: false }, lateTransfer },
    'arrived_sure_msg',
  ],
  [
    'a missing transfer for an order that was paid in cash',
    { payment: { completed: true, mode: 'cash' }, lateTransfer },
    'paid_twice_sure_msg',
  ],
])('asks the staff before they record %s as arrived', (_, record, question) => {
  expect(getTransferQuestion(record, true, false).label).toBe(`TRANSFER.${question}`);
});
