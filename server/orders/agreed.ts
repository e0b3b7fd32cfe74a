// What was ordered, and from whom. Vendors note their progress in the same lists, and customers their ratings; the
// access rules can't look into each entry.
import { isDeepStrictEqual } from 'node:util';
import type { Host } from '../host.ts';
import { type Order, read, type User } from '../records.ts';
import { type Ledger, ledgerPath } from './ledger.ts';

export type Agreed = Pick<Order, 'products' | 'vendors'>;

/** Puts back what a vendor or customer has changed beyond that; `by` is who wrote, undefined for the store itself. */
export async function keepAgreed(
  host: Host,
  id: string,
  before: Order,
  after: Order,
  by: string | undefined,
): Promise<void> {
  const isSame = (list: keyof Agreed) => isDeepStrictEqual(before[list], after[list]);
  if (!after.vendorIds || (isSame('products') && isSame('vendors'))) return;
  const { role = '' } = by ? await read<User>(host.db, `users/${by}`) : {};
  await host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order) return;
    // Not `before` alone: that may be what the same person wrote a moment ago.
    const known = book?.data.agreed ?? before;
    const mayChange = !by || ['admin', 'manager'].includes(role);
    const agreed = mayChange
      ? {
          products: (isSame('products') ? known : after).products,
          vendors: (isSame('vendors') ? known : after).vendors,
        }
      : withNotes(known, after, by);
    documents.set(ledgerPath(id), { agreed }, { merge: true });
    const { products, vendors } = after;
    if (!mayChange && !isDeepStrictEqual(agreed, { products, vendors })) {
      documents.update(order.path, agreed);
    }
  });
}

const withNotes = ({ products, vendors }: Agreed, written: Order, by: string): Agreed => ({
  products: products.map((line, at) => {
    const { vendorStatus, rating } = written.products[at] ?? {};
    const isOwn = line.vendorStatus?.id === by && vendorStatus?.id === by;
    return {
      ...line,
      ...(isOwn && { vendorStatus }),
      ...(written.userId === by && rating !== undefined && { rating }),
    };
  }),
  vendors: vendors?.map((vendor, at) => {
    const { id, status = vendor.status } = written.vendors?.[at] ?? {};
    return vendor.id === by && id === by ? { ...vendor, status } : vendor;
  }),
});
