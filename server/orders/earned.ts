// What an order has earned as it stands: rewards come from what was delivered and paid for, and last as long as that does.
import { rounded } from '../../common/money.ts';
import { hasEndedEarly } from '../../common/order-status.ts';
import { isPaymentReceived } from '../../common/payment.ts';
import { unitsLeft } from '../../common/supplied.ts';
import { heldInAll } from '../book.ts';
import type { Order } from '../records.ts';
import type { Earned, RewardTerms } from './ledger.ts';
import { type OrderAccount, priceNow, subscriptionsIn } from './worth.ts';

export const mayEarn = (order: Order): boolean =>
  ['Delivered', 'Returned'].includes(order.status) && isPaymentReceived(order);

/** So much of it counts. Each day of a subscription is an order of its own, and earns by itself. */
export function countedPrice({ order, book }: Pick<OrderAccount, 'order' | 'book'>): number {
  if (!mayEarn(order.data)) return 0;
  const ofDays = subscriptionsIn(order).reduce((sum, { price }) => sum + price, 0);
  // Whatever a record says of its payment: the store has this money.
  return Math.max(0, rounded(Math.min(priceNow(order.data, book) - ofDays, heldInAll(book))));
}

export function earnedOf(account: OrderAccount, { cashbacks, inviter }: RewardTerms): Earned {
  const counted = countedPrice(account);
  return {
    cashback: cashbacks.find(({ from }) => from <= counted)?.amount ?? 0,
    invitation: rounded(counted * (inviter?.part ?? 0)),
  };
}

/** What a membership saves its customer with it. */
export function savedOf({ order, book, plans }: OrderAccount): number {
  if (hasEndedEarly(order.data) && countedPrice({ order, book }) === 0) return 0;
  return unitsLeft(order.data).reduce((sum, { membershipDiscount = 0, quantity }, at) => {
    const plan = plans.find(({ path }) => path === `subscriptions/${order.id}-${at}`);
    const part = quantity / order.data.products[at]!.quantity;
    return sum + membershipDiscount * part * (plan?.made ?? 1);
  }, book.savedDelivery ?? 0);
}
