// What follows when an order can no longer be in doubt: the store has accepted it, and its payment is settled.
import { bookPath } from '../bookings/payment.ts';
import type { Host } from '../host.ts';
import {
  type Line,
  type MembershipProgramme,
  type Order,
  type PaymentSettings,
  read,
  type User,
} from '../records.ts';
import { makeInvoice } from './invoice.ts';
import { type Ledger, ledgerPath } from './ledger.ts';

export const isBinding = ({ status, payment }: Order): boolean =>
  ['Confirmed', 'Dispatched', 'Delivered'].includes(status) &&
  (payment?.completed === true || payment?.mode === 'cash');

export async function bind(host: Host, id: string): Promise<void> {
  const isFirst = await startWhatWasBought(host, id);
  const order = await read<Order>(host.db, `orders/${id}`);
  const { generateInvoice } = await read<PaymentSettings>(host.db, 'payment/info');
  if ((isFirst || !order.invoice) && generateInvoice !== false) await makeInvoice(host, id);
}

/** Memberships and subscriptions begin with the order that paid for them, once. */
function startWhatWasBought(host: Host, id: string): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order || book?.data.isBinding) return false;
    const { products, userId } = order.data;
    const plan = products.findLast((line) => line.orderType === 'membership');
    const customer = await documents.get<User>(`users/${userId}`);
    const programme = (await documents.get<MembershipProgramme>('features/membership'))?.data;
    if (plan && customer && programme) {
      const membership = membershipFrom(host, customer.data, programme, plan);
      if (membership) documents.update(customer.path, { membership });
    }
    // An order that a subscription has made carries its terms too, but starts none.
    const isDelivery = order.data.orderType === 'subscription';
    for (const [position, line] of isDelivery ? [] : products.entries()) {
      if (line.orderType === 'subscription' && line.subData) {
        const name = `${id}-${position}`;
        documents.set(`subscriptions/${name}`, subscriptionFrom(host, order.data, line));
        if (order.data.payment?.completed)
          documents.set(bookPath(`subscriptions/${name}`), { isPaid: true });
      }
    }
    documents.set(ledgerPath(id), { isBinding: true }, { merge: true });
    return true;
  });
}

/** A membership that still runs is lengthened. */
function membershipFrom(host: Host, user: User, programme: MembershipProgramme, line: Line) {
  const wanted = line.membershipSettings?.plan?.months;
  const plan = programme.plans.find(({ months }) => months === wanted);
  if (!plan) return undefined;
  const now = host.now();
  const { isMember, startsAt = now, endsAt } = user.membership ?? {};
  const runs = isMember === true && endsAt !== undefined && endsAt > now;
  const end = new Date(runs ? endsAt : now);
  end.setMonth(end.getMonth() + plan.months);
  const { discount = 0, maxDiscount = 0, isDeliveryFree = false } = programme;
  const { deliveryFreeAmount = 0 } = programme;
  return {
    isMember: true,
    planConfig: { discount, maxDiscount, isDeliveryFree, deliveryFreeAmount },
    plan,
    startsAt: runs ? startsAt : now,
    endsAt: end,
  };
}

function subscriptionFrom(host: Host, order: Order, line: Line) {
  const { mode = 'cash', completed, details, status } = order.payment ?? {};
  return {
    ...line.subData,
    active: true,
    address: order.address ?? null,
    billingAddress: order.billingAddress ?? null,
    createdAt: host.now(),
    user: { id: order.userId, name: order.userName ?? '' },
    payment: completed
      ? { completed, mode, details: details ?? null, status: status ?? 'completed' }
      : { mode },
  };
}
