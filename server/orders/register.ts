// A new order enters the store's books: it gets its number and its names, and is announced to its customer.
import type { VendorRecord } from '../../common/records.ts';
import { isPackedWithOrder, isStorePickup, needsDelivery } from '../../common/supplied-lines.ts';
import type { Doc, Transaction } from '../db.ts';
import { isId } from '../calls/arguments.ts';
import type { Host } from '../host.ts';
import type { Line, Order, StoreSettings, User } from '../records.ts';
import { prepareDeliveryCode } from './delivery-code.ts';
import { isPriceRequest, type OrderLedger, orderLedgerPath } from './order-ledger.ts';

const FIRST_ORDER = 1001;

const counterPath = (counter: string) => `counters/${counter}`;

/** For the transactions that take numbers, as their busy paths. */
export const busyCounter = (counter: string) => [counterPath(counter)];

/** The next running number of its kind. Read it before writing, then `take` it. */
export async function prepareNextNumber(
  documents: Transaction,
  counter: string,
  first = 1,
): Promise<{ number: number; take(): void }> {
  const path = counterPath(counter);
  const last = (await documents.get<{ last: number }>(path))?.data.last ?? first - 1;
  return { number: last + 1, take: () => documents.set(path, { last: last + 1 }) };
}

/** An order with its number: who takes a step on it may be quicker than the reaction that registers it. */
export async function ensureRegistered(host: Host, id: string): Promise<Doc<Order> | undefined> {
  const order = await host.db.get<Order>(`orders/${id}`);
  if (!order || order.data.orderId) return order;
  await registerOrder(host, id);
  return host.db.get<Order>(order.path);
}

/** `isChanged`: its customer has placed it in another way. */
export async function registerOrder(host: Host, id: string, isChanged = false): Promise<void> {
  await host.db.transaction(async (documents) => {
    const found = await documents.get<Order>(`orders/${id}`);
    if (!found) return;
    const order = found.data;
    const { userId, msgId } = order;
    const isRequest = isPriceRequest(order);
    const noticePath = `chats/${userId}/messages/${isId(msgId) ? msgId : `order-${id}`}`;
    const [number, ledger, notice, customer, vendors, createCode] = await Promise.all([
      prepareNextNumber(documents, 'orders', FIRST_ORDER),
      documents.get<OrderLedger>(orderLedgerPath(id)),
      documents.get(noticePath),
      documents.get<User>(`users/${userId}`),
      vendorsOf(documents, order.products),
      prepareDeliveryCode(documents, id),
    ]);
    // One that is agreed on has taken its goods once it is through here.
    const isKnown = order.orderId && (isRequest || ledger?.data.stock);
    if (isKnown && !isChanged) return;
    const signUpField = await signUpAnswer(documents, customer?.data);
    const agent = isRequest ? undefined : await ownAgent(documents, order, customer?.data);

    if (!order.orderId) number.take();
    if (!isRequest && !isStorePickup(order)) createCode();
    const orderId = order.orderId ?? number.number;
    const createdAt = order.createdAt ?? host.now();
    documents.update(found.path, {
      orderId,
      timeline: { Pending: { time: createdAt }, ...order.timeline },
      ...(signUpField && { signUpField }),
      ...(agent && { deliveryAgentId: agent, deliveryStatus: 'notStarted' }),
      ...(!isRequest && toPrepare(order, vendors)),
    });
    if (notice) return;
    const isByStaff = order.metaData?.source === 'manual' && order.status === 'Confirmed';
    documents.set(noticePath, {
      type: 'order',
      author: isByStaff ? 'admin' : 'user',
      status: isByStaff ? 'Confirmed' : 'Pending',
      orderId,
      createdAt,
      isRead: true,
      published: true,
    });
  }, busyCounter('orders'));
}

/** What the customer has answered to the store's own question. */
async function signUpAnswer(documents: Transaction, { customInput: value }: Partial<User> = {}) {
  if (!value) return undefined;
  const settings = await documents.get<Partial<StoreSettings>>('settings/store');
  return { name: settings?.data.loginPopup?.custom?.name ?? '', value };
}

/** Who always brings this customer's orders. Nobody does so for themselves. */
async function ownAgent(
  documents: Transaction,
  order: Order,
  { defaultDeliveryAgentId: uid }: Partial<User> = {},
): Promise<string | undefined> {
  const isFree = !order.deliveryAgentId && !isStorePickup(order) && needsDelivery(order);
  if (!isFree || !isId(uid) || uid === order.userId) return undefined;
  const agent = await documents.get<User>(`users/${uid}`);
  return agent?.data.role === 'deliveryAgent' ? uid : undefined;
}

/** Its vendors hear of their lines, and at the door its customer shows a code. */
function toPrepare(order: Order, vendors: NonNullable<Order['vendors']>): Partial<Order> {
  const { deliveryVerification: known } = order;
  const products = order.products.map((line) =>
    isPackedWithOrder(order, line) ? withVendorStatus(line) : line,
  );
  const packing = products.map(({ vendorStatus }) => vendorStatus?.id);
  const vendorIds = vendors.map(({ id }) => id).filter((id) => packing.includes(id));
  return {
    products,
    ...(!isStorePickup(order) && { deliveryVerification: { ...known, hasCode: true } }),
    ...(vendors.length > 0 && { vendors, vendorIds }),
  };
}

const withVendorStatus = (line: Line): Line =>
  line.vendorId && !line.vendorStatus
    ? { ...line, vendorStatus: { id: line.vendorId, status: 'notSet', unavailableQty: 0 } }
    : line;

async function vendorsOf(documents: Transaction, lines: Line[]) {
  const ids = [...new Set(lines.map((line) => line.vendorId).filter(isId))];
  return Promise.all(
    ids.map(async (id) => {
      const vendor = await documents.get<VendorRecord>(`features/multiVendor/vendors/${id}`);
      const { name = '', displayName = '', phone = '', email = '' } = vendor?.data ?? {};
      return { id, status: 'notSet', vendor: { name, displayName, phone, email } };
    }),
  );
}
