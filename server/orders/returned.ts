// A returned order: the staff say how much of the money goes back with it.
import { lineName } from '../../common/line-name.ts';
import { roundToCents } from '../../common/money.ts';
import type { Refundable } from '../../common/order-steps.ts';
import { hasGoodsToPack } from '../../common/supplied-lines.ts';
import { prepareRefund, totalHeld } from '../ledger.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import { prepareEndOfSubscriptions } from './binding.ts';
import { refundFields } from './settlement.ts';
import { orderLedgerPath } from './order-ledger.ts';
import { type OrderAccount, elsewhere, readOrderAccount } from './worth.ts';

/** False when it can't be returned, or the store doesn't hold that much for it. */
export async function returnOrder(host: Host, id: string, refund: number): Promise<boolean> {
  const isReturned = await takeBack(host, id, refund);
  if (isReturned) await sendOrderMessage(host, id, 'Returned');
  return isReturned;
}

/** What is to come has to be paid for, else it ends; and then all goes back. */
export function calculateRefundable({ order, ledger, plans }: OrderAccount): Refundable {
  // What is held back goes back anyway.
  const amount = roundToCents(totalHeld(ledger) - (order.data.heldBack?.amount ?? 0));
  const toCome = plans
    .filter(({ isOver, made }) => !isOver && made < 1)
    .map(({ name, price, made }) => ({ name, price: price * (1 - made) }));
  const member = order.data.products.findLast((line) => line.orderType === 'membership');
  if (ledger.membership) toCome.push({ name: lineName(member!), price: ledger.membership.price });
  const left = roundToCents(toCome.reduce((rest, { price }) => rest - price, amount));
  // Of plans alone nothing comes back by itself: what is left are the fees.
  const isOnlyPlans = toCome.length > 0 && !hasGoodsToPack(order.data);
  const goods = isOnlyPlans ? Math.min(0, left) : left;
  return { amount, goods, ends: toCome.map(({ name }) => name) };
}

const takeBack = (host: Host, id: string, refund: number): Promise<boolean> =>
  host.db.transaction(async (documents) => {
    const account = await readOrderAccount(documents, id);
    if (!account) return false;
    const { order, ledger } = account;
    const { orderId, status, userId: uid } = order.data;
    // Only the answer to it got lost.
    if (status === 'Returned') return roundToCents(refund - (ledger.returned ?? 0)) === 0;
    if (!['Dispatched', 'Delivered'].includes(status)) return false;
    const { amount, goods } = calculateRefundable(account);
    const isEnd = refund > goods;
    if (isEnd && refund > 0 && refund !== amount) return false;
    const end = isEnd ? await prepareEndOfSubscriptions(documents, host, account, true) : undefined;
    const money = await prepareRefund(documents, order.path, {
      uid,
      // Who names a refund answers for it, also when only an agent has noted the cash. What is held back waits for their word.
      ledger: { ...ledger, withAgent: 0 },
      worth: totalHeld(ledger) - refund,
      message: `Refund of order ${orderId}`,
    });
    if (refund > 0 && money.amount === 0) return false;

    end?.write();
    documents.update(order.path, { status: 'Returned', ...refundFields(order.data, money.amount) });
    const plans = account.plans.map((plan) => ({ ...plan, isOver: plan.isOver || isEnd }));
    documents.set(orderLedgerPath(id), {
      ...money.write(),
      ...end?.ledger,
      withAgent: ledger.withAgent ?? 0,
      returned: refund,
      // A transfer that is seen later goes back, and so does what a subscription doesn't bring.
      agreed: roundToCents(amount - refund + elsewhere({ ...account, plans })),
    });
    return true;
  });
