// Confirmed orders without an agent are offered to the agents who are near.
import { straightKm } from '../../common/places.ts';
import { isStorePickup, linesToBring } from '../../common/supplied.ts';
import { addToList } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order, User } from '../records.ts';
import { type Ledger, ledgerPath } from './ledger.ts';

const NEAR = 10;

export async function offerOrder(host: Host, id: string, order: Order): Promise<void> {
  const { deliveryLatLng: place, orderId, createdAt, status, deliveryStatus } = order;
  const products = linesToBring(order);
  if (!place || isStorePickup(order) || products.length === 0) return;
  const agents = await host.db.query<User>('users', { where: [['role', '==', 'deliveryAgent']] });
  const near = agents.filter(
    ({ id: agent, data: { active, latitude: lat, longitude: lng } }) =>
      active !== false &&
      agent !== order.userId &&
      lat !== undefined &&
      lng !== undefined &&
      straightKm({ lat, lng }, place) <= NEAR,
  );
  await host.db.transaction(async (documents) => {
    // Somebody may have got it in the meantime.
    const [now, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (now?.data.status !== 'Confirmed' || now.data.deliveryAgentId) return;
    const { toldOf = [] } = book?.data ?? {};
    for (const agent of near) {
      documents.set(`${agent.path}/nearbyOrders/${id}`, {
        orderId,
        createdAt,
        status,
        deliveryStatus,
        products,
        isKnown: toldOf.includes(agent.id),
      });
    }
    if (near.length === 0) return;
    const ids = addToList(...near.map((agent) => agent.id));
    documents.set(ledgerPath(id), { offeredTo: ids, toldOf: ids }, { merge: true });
  });
}

export async function withdrawOffers(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const book = await documents.get<Ledger>(ledgerPath(id));
    const { offeredTo = [] } = book?.data ?? {};
    if (!book || offeredTo.length === 0) return;
    for (const agent of offeredTo) documents.delete(`users/${agent}/nearbyOrders/${id}`);
    documents.update(book.path, { offeredTo: [] });
  });
}
