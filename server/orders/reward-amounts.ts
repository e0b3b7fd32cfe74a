// What an order has earned as it stands: rewards come from what was delivered and paid for, and last as long as that does.
import { roundToCents } from '../../common/money.ts';
import { hasEndedEarly } from '../../common/order-status.ts';
import { isPaymentReceived } from '../../common/payment.ts';
import { withoutMissingUnits } from '../../common/supplied-lines.ts';
import { totalHeld } from '../ledger.ts';
import type { Order } from '../records.ts';
import type { RewardTerms, Rewards } from './order-ledger.ts';
import { type OrderAccount, priceNow, subscriptionsIn } from './worth.ts';

export const canEarnRewards = (order: Order): boolean =>
  ['Delivered', 'Returned'].includes(order.status) && isPaymentReceived(order);

/** So much of it counts. Each day of a subscription is an order of its own, and earns by itself. */
export function rewardablePrice({ order, ledger }: Pick<OrderAccount, 'order' | 'ledger'>): number {
  if (!canEarnRewards(order.data)) return 0;
  const ofDays = subscriptionsIn(order).reduce((sum, { price }) => sum + price, 0);
  // Whatever a record says of its payment: the store has this money.
  return Math.max(
    0,
    roundToCents(Math.min(priceNow(order.data, ledger) - ofDays, totalHeld(ledger))),
  );
}

export function calculateRewards(
  account: OrderAccount,
  { cashbacks, inviter }: RewardTerms,
): Rewards {
  const counted = rewardablePrice(account);
  return {
    cashback: cashbacks.find(({ from }) => from <= counted)?.amount ?? 0,
    invitation: roundToCents(counted * (inviter?.part ?? 0)),
  };
}

/** What a membership saves its customer with it. */
export function calculateSavings({ order, ledger, plans }: OrderAccount): number {
  if (hasEndedEarly(order.data) && rewardablePrice({ order, ledger }) === 0) return 0;
  return withoutMissingUnits(order.data).reduce((sum, { membershipDiscount = 0, quantity }, at) => {
    const plan = plans.find(({ path }) => path === `subscriptions/${order.id}-${at}`);
    const part = quantity / order.data.products[at]!.quantity;
    return sum + membershipDiscount * part * (plan?.made ?? 1);
  }, ledger.savedDelivery ?? 0);
}
