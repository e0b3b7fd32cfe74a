import { roundToCents } from '../../../../../common/money.ts';
import { recalculateAmounts } from '../../../../../common/order-amounts.ts';
import type { StoredOrder } from '../../order';

/** The pieces that staff have counted, by the line's position. */
export type PieceCounts = Record<number, number>;

/** Returns the order with the prices for the counted pieces. */
export function applyPieceCounts(order: StoredOrder, pieces: PieceCounts): StoredOrder {
  const amounts = recalculateAmounts(order, { pieces });
  const { details } = order.payment;
  const cashAmount = details?.amount;
  const priceIncrease = amounts.totalAmountToPaid - order.totalAmountToPaid;
  return {
    ...order,
    ...amounts,
    // Orders that staff created also store the amount to pay in cash.
    ...(cashAmount !== undefined && {
      payment: {
        ...order.payment,
        details: { ...details, amount: roundToCents(cashAmount + priceIncrease) },
      },
    }),
  };
}
