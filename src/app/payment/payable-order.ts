import { roundToCents } from '../../../common/money.ts';
import { amountAfterWallet } from '../../../common/amount-due.ts';
import type { CommentImages, Order } from '../orders/order';

/** An order that is being paid. */
export type PayableOrder = Order & {
  /** Set if the order was read from the database. */
  id?: string;
  /** Set if the payment itself has written the order. Only such an order is marked as failed if the payment fails. */
  orderDocId?: string;
  listOfCommentImages?: CommentImages;
};

/** A payment that a gateway took for an order, with the gateway's own record of it. */
export interface ReceivedPayment {
  /** The amounts that the wallet, cashback and cash were to pay. */
  parts?: Partial<Pick<PayableOrder, 'walletAmount' | 'cashbackAmount' | 'partialPayment'>>;
  mode: string;
  txnRes: object;
  amount: number | string;
  /** Set while the outcome is unknown: the gateway's page was opened, but no result has come back. */
  isOpen?: true;
}

/** Returns the amount that a gateway has to take. */
export const onlineAmount = (order: PayableOrder): number =>
  roundToCents(
    order.partialPayment?.status ? order.partialPayment.online.amount : amountAfterWallet(order),
  );
