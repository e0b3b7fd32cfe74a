// The store's own book on each order: what was really taken for it. Phones neither read nor write it.
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { prepareStock, type Taken } from './stock.ts';

export interface Slot {
  /** The day's text, as slots are filed. */
  day: string;
  start: string;
  end: string;
}

export interface Ledger {
  wallet?: number;
  cashback?: number;
  /** Paid through a gateway, with the payment's name there. */
  online?: number;
  mode?: string;
  ref?: string;
  /** Gone back to the customer already. */
  refunded?: number;
  stock?: Taken[];
  slot?: Slot | null;
  coupon?: string;
  /** The number of its invoice. */
  invoice?: number;
  /** What follows once from an order that is binding, or delivered. */
  isBinding?: boolean;
  isRewarded?: boolean;
  /** The staff made the order, and its price. */
  byStaff?: boolean;
  /** The store has found the total right; later prices don't change it. */
  isPriced?: boolean;
  /** How often everything has been given back; what comes after counts anew. */
  round?: number;
}

export const ledgerPath = (order: string) => `ledger/${order}`;

/** Takes the goods of a placed order from the shelves, once; false when some are missing. */
export function reserveStock(host: Host, id: string): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const [order, ledger] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (ledger?.data.stock) return true;
    if (!order) return false;
    const { enough, take } = await prepareStock(documents, order.data.products);
    if (!enough) return false;
    documents.set(ledgerPath(id), { stock: take() }, { merge: true });
    documents.update(order.path, { 'metaData.inventoryManaged': true });
    return true;
  });
}
