// Parcels that customers have fetched and brought, paid from the wallet.
import { type ParcelRates, parcelCost } from '../../common/parcel.ts';
import { straightKm } from '../../common/places.ts';
import { sentence } from '../../common/sentences.ts';
import { type Book, bookPath, prepareBack, RETURNED } from '../book.ts';
import type { Host } from '../host.ts';
import { positionOf } from '../orders/checkout.ts';
import { nextNumber } from '../orders/register.ts';
import { type Address, read, type User } from '../records.ts';
import { prepareMoves } from '../wallet.ts';

interface Parcel {
  orderId?: string;
  createdAt?: Date;
  pickup: Address;
  drop: Address;
  weight: number | string;
  status: string;
  user: { id: string };
  delivery?: { cost: number; agentId?: string };
}

export const PARCELS = 'features/pickDrop/orders';

/** Numbers a new parcel, takes its price from the wallet and gives it to an agent. */
export async function registerParcel(host: Host, id: string): Promise<void> {
  const path = `${PARCELS}/${id}`;
  const parcel = await host.db.get<Parcel>(path);
  if (!parcel || parcel.data.orderId) return;
  const isOpen = parcel.data.status === 'pending';
  const cost = await costOf(host, parcel.data);
  const agentId =
    parcel.data.delivery?.agentId ?? (isOpen ? await nearestAgent(host, parcel.data) : undefined);
  await host.db.transaction(async (documents) => {
    const [now, number] = await Promise.all([
      documents.get<Parcel>(path),
      nextNumber(documents, 'parcels'),
    ]);
    if (!now || now.data.orderId) return;
    const { user, createdAt } = now.data;
    const debit = {
      key: `parcel-${id}`,
      purse: 'balance',
      amount: -cost,
      message: 'Parcel',
    } as const;
    const wallet = isOpen && agentId ? await prepareMoves(documents, user.id, [debit]) : undefined;
    const isRefused = isOpen && !wallet?.covered;
    number.take();
    if (wallet?.covered) {
      wallet.write();
      documents.set(bookPath(`parcels/${id}`), { wallet: cost });
    }
    documents.update(path, {
      orderId: `P${number.number}`,
      createdAt: createdAt ?? host.now(),
      ...(isOpen && { 'delivery.cost': cost }),
      ...(wallet?.covered && { 'delivery.agentId': agentId }),
      ...(isRefused && {
        status: 'cancelled',
        'payment.completed': false,
        cancelData: { reason: sentence(wallet ? 'walletTooLow' : 'noAgent') },
      }),
    });
  });
}

/** What was taken for a parcel that is cancelled goes back, whoever has cancelled it. */
export async function returnCancelled(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const path = bookPath(`parcels/${id}`);
    const parcel = await documents.get<Parcel>(`${PARCELS}/${id}`);
    if (parcel?.data.status !== 'cancelled') return;
    const uid = parcel.data.user.id;
    const [known, debit] = await Promise.all([
      documents.get<Book>(path),
      documents.get<{ amount: number }>(`users/${uid}/walletTransactions/parcel-${id}`),
    ]);
    // Older parcels have no book.
    const book = known?.data ?? { wallet: debit?.data.amount ?? 0 };
    const account = { uid, book, worth: 0, message: RETURNED };
    const back = await prepareBack(documents, `parcels/${id}`, account);
    if (back.amount > 0) documents.set(path, { ...back.write() });
  });
}

async function costOf(host: Host, { pickup, drop, weight }: Parcel): Promise<number> {
  const rates = await read<ParcelRates>(host.db, 'features/pickDrop');
  const from = positionOf(pickup);
  const to = positionOf(drop);
  const km = from && to && rates.costPerKm ? await host.geo.distance(from, to) : 0;
  const { deliveryByWeight = { baseCost: 0, baseWeight: 0, cost: 0 }, gst = 0 } = rates;
  return parcelCost({ deliveryByWeight, gst }, km * (rates.costPerKm ?? 0), Number(weight) || 0);
}

/** Without positions, the agent who has the least to do. */
async function nearestAgent(host: Host, { pickup }: Parcel): Promise<string | undefined> {
  const from = positionOf(pickup);
  const users = await host.db.query<User>('users', { where: [['role', '==', 'deliveryAgent']] });
  const agents = await Promise.all(
    users
      .filter(({ data }) => data.active !== false)
      .map(async ({ id, data: { latitude: lat, longitude: lng } }) => {
        const isKnown = from !== undefined && lat !== undefined && lng !== undefined;
        const open = await host.db.count(PARCELS, {
          where: [
            ['delivery.agentId', '==', id],
            ['status', 'in', ['pending', 'picked']],
          ],
        });
        return { id, open, km: isKnown ? straightKm(from, { lat, lng }) : Infinity };
      }),
  );
  const [best] = agents.sort((a, b) => (a.km === b.km ? a.open - b.open : a.km - b.km));
  return best?.id;
}
