// A returned order: the staff say how much of the money goes back with it.
import { goodsValue, rounded } from '../../common/money.ts';
import { isPlan } from '../../common/supplied.ts';
import { heldInAll } from '../book.ts';
import { tellOfOrder } from '../chat.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import { prepareEnd } from './binding.ts';
import { prepareSettling } from './give-back.ts';
import { ledgerPath } from './ledger.ts';
import { type Account, elsewhere, readAccount } from './worth.ts';

/** False when it can't be returned, or the store doesn't hold that much for it. */
export async function returnOrder(host: Host, id: string, refund: number): Promise<boolean> {
  const isReturned = await takeBack(host, id, refund);
  if (isReturned) await tellOfOrder(host, id, 'Returned');
  return isReturned;
}

/** The most that a return can give back: what the store holds for the order, but for what goes back anyway. */
export const refundable = ({ book, order }: Account): number =>
  rounded(heldInAll(book) - (order.data.heldBack?.amount ?? 0));

const takeBack = (host: Host, id: string, refund: number): Promise<boolean> =>
  host.db.transaction(async (documents) => {
    const account = await readAccount(documents, id);
    if (!account) return false;
    const { status } = account.order.data;
    // Only the answer to it got lost.
    if (status === 'Returned') return rounded(refund - (account.book.returned ?? 0)) === 0;
    if (!['Dispatched', 'Delivered'].includes(status)) return false;
    const held = refundable(account);
    if (refund > held + 0.005) return false;
    const end = endsPlans(account.order.data, refund)
      ? await prepareEnd(documents, host, account)
      : undefined;
    const order = { ...account.order, data: { ...account.order.data, status: 'Returned' } };
    // Who names a refund answers for it, also when only an agent has noted the cash.
    const { withAgent = 0 } = account.book;
    const book = { ...account.book, withAgent: refund > 0 ? 0 : withAgent };
    const money = await prepareSettling(documents, { ...account, book, order }, held - refund);
    if (rounded(refund) > 0 && money.amount === 0) return false;

    end?.write();
    documents.update(account.order.path, { status: 'Returned' });
    const plans = account.plans.map((plan) => ({ ...plan, isOver: plan.isOver || Boolean(end) }));
    documents.set(ledgerPath(id), {
      ...money.write(),
      ...end?.book,
      withAgent,
      returned: refund,
      // A transfer that is seen later goes back, and so does what a subscription doesn't bring.
      agreed: rounded(held - refund + elsewhere({ ...account, plans })),
    });
    return true;
  });

/** A refund for other goods doesn't end what is delivered every day. */
function endsPlans({ products, ...order }: Order, refund: number): boolean {
  const { additionalDiscount = 0, defaultGst = 0, totalAmountToPaid } = order;
  const plans = products.filter(isPlan);
  const planned = plans.reduce(
    (sum, line) => sum - (line.couponDiscount ?? 0) - (line.membershipDiscount ?? 0),
    goodsValue(plans, defaultGst > 0),
  );
  return refund > rounded(totalAmountToPaid + additionalDiscount - planned);
}
