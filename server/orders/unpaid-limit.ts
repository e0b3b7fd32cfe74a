// Limits what one customer can reserve without paying. Otherwise a vandal could take everything that the store offers for a day.
import { isDayOver } from '../../common/clock.ts';
import { isPaymentReceived } from '../../common/payment.ts';
import type { Transaction } from '../db.ts';
import { findAccountsOf } from '../earlier-accounts.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';

/** How many unpaid orders one customer can have, and how many unpaid bookings. */
export const MAX_UNPAID_PER_CUSTOMER = 20;

/**
 * Whether a customer has too many unpaid orders, besides the one with this `id`. Counts only orders that hold products or a time
 * slot, and that nobody in the store has worked on. A transfer counts as a payment only once the staff have seen the money. Orders
 * by the staff and deliveries of subscriptions don't count.
 */
export async function hasTooManyUnpaidOrders(
  host: Host,
  documents: Transaction,
  { id, uid }: { id: string; uid: string },
): Promise<boolean> {
  const accounts = await findAccountsOf(host, uid);
  // Query each status separately, because a query can't combine two long lists.
  const open = await Promise.all(
    ['Pending', 'Confirmed'].map((status) =>
      documents.query<Order>('orders', {
        where: [
          ['userId', 'in', accounts],
          ['metaData.source', '==', 'app'],
          ['metaData.inventoryManaged', '==', true],
          ['status', '==', status],
        ],
      }),
    ),
  );
  const others = open.flat().filter((order) => order.id !== id && !isPaymentReceived(order.data));
  if (others.length < MAX_UNPAID_PER_CUSTOMER) return false;
  const holding = await Promise.all(
    others.map(async (order) => {
      const {
        isTouched,
        slot,
        stock = [],
      } = (await documents.get<OrderLedger>(orderLedgerPath(order.id)))?.data ?? {};
      const { scheduledDate: date } = order.data;
      const hasSlot = slot && date && !isDayOver(date, host.now(), host.zone);
      return !isTouched && (hasSlot || stock.some(({ quantity }) => quantity > 0));
    }),
  );
  return holding.filter(Boolean).length >= MAX_UNPAID_PER_CUSTOMER;
}
