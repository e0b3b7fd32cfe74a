import { permissionDenied } from '../calls/callers.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';

/** Stores the customer's rating of a delivered line. */
export function recordRating(
  host: Host,
  id: string,
  uid: string,
  { index, rating }: { index: number; rating: number },
): Promise<void> {
  return host.db.transaction(async (documents) => {
    const order = await documents.get<Order>(`orders/${id}`);
    const { userId, status, products = [] } = order?.data ?? {};
    if (!order || userId !== uid || status !== 'Delivered' || !products[index])
      throw permissionDenied();
    const ratedProducts = products.map((line, position) =>
      position === index ? { ...line, rating } : line,
    );
    documents.update(order.path, { products: ratedProducts });
  });
}
