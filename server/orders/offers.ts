// Confirmed orders without an agent are offered to the agents who are near.
import { straightKm } from '../../common/places.ts';
import type { Host } from '../host.ts';
import type { Order, User } from '../records.ts';

const NEAR = 10;

const agents = (host: Host) =>
  host.db.query<User>('users', { where: [['role', '==', 'deliveryAgent']] });

export async function offerOrder(host: Host, id: string, order: Order): Promise<void> {
  const { deliveryLatLng: place, orderId, createdAt, status, deliveryStatus, products } = order;
  if (!place || order.storePickupObj?.charges !== undefined) return;
  const near = (await agents(host)).filter(
    ({ data: { active, latitude: lat, longitude: lng } }) =>
      active !== false &&
      lat !== undefined &&
      lng !== undefined &&
      straightKm({ lat, lng }, place) <= NEAR,
  );
  await host.db.transaction(async (documents) => {
    // Somebody may have got it in the meantime.
    const now = await documents.get<Order>(`orders/${id}`);
    if (now?.data.status !== 'Confirmed' || now.data.deliveryAgentId) return;
    for (const agent of near) {
      documents.set(`${agent.path}/nearbyOrders/${id}`, {
        orderId,
        createdAt,
        status,
        deliveryStatus,
        products,
      });
    }
  });
}

export async function withdrawOffers(host: Host, id: string): Promise<void> {
  for (const agent of await agents(host)) {
    const offer = `${agent.path}/nearbyOrders/${id}`;
    if (await host.db.get(offer)) await host.db.delete(offer);
  }
}
