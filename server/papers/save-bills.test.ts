import { expect, it } from 'vitest';
import { ledgerPath } from '../ledger.ts';
import { orderLedgerPath } from '../orders/order-ledger.ts';
import { openTestStore, TEA } from '../test-store.ts';
import type { BillNumbers } from './save-bills.ts';

const order = {
  userId: 'meera',
  status: 'Confirmed',
  createdAt: new Date('2026-03-05T06:00:00Z'),
  products: [TEA],
  totalAmountToPaid: 140,
  payment: { completed: true, mode: 'razorpay' },
};
const booking = {
  item: { name: 'Haircut', price: 118 },
  user: { id: 'meera', name: 'Meera' },
  status: 'accepted',
};

it.each([
  ['orders/o1', orderLedgerPath('o1'), order, 'Cancelled'],
  ['bookings/b1', ledgerPath('bookings/b1'), booking, 'rejected'],
])(
  'draws the invoice and the credit note of %s after a restart if they only had a number',
  async (path, ledger, data, endStatus) => {
    let shop = await openTestStore();
    const stopWhileDrawing = async (kind: keyof BillNumbers, change: () => Promise<void>) => {
      shop.files.write = () => new Promise(() => {});
      await change();
      const readNumber = async () => (await shop.read<BillNumbers>(ledger))?.[kind];
      await expect.poll(readNumber).toBe(1);
      expect((await shop.read(path))?.[kind]).toBeUndefined();
      shop = await shop.copy();
      shop.triggerQueue.resume();
      await shop.waitForTriggers();
      expect(await shop.read(path)).toMatchObject({ [kind]: { status: 'generated', number: '1' } });
    };
    await stopWhileDrawing('invoice', () => shop.db.set(path, data));
    await stopWhileDrawing('creditNote', () => shop.db.update(path, { status: endStatus }));
  },
);
