import { roundToCents } from '../../../common/money.ts';
import { amountAfterWallet } from '../../../common/amount-due.ts';
import type { CommentImages, Order } from '../orders/order';

/** An order on its way through a payment. */
export type PayableOrder = Order & {
  /** On an order that was read. */
  id?: string;
  /** On an order that the payment itself has written: only such an order is set back when the payment fails. */
  orderDocId?: string;
  listOfCommentImages?: CommentImages;
};

/** Money that a gateway has taken for an order, with the gateway's own record of it. */
export interface ReceivedPayment {
  /** What else was to pay for the order. */
  parts?: Partial<Pick<PayableOrder, 'walletAmount' | 'cashbackAmount' | 'partialPayment'>>;
  mode: string;
  txnRes: object;
  amount: number | string;
  /** Known is only that its page was open. */
  isOpen?: true;
}

/** What a gateway is to take. */
export const onlineAmount = (order: PayableOrder): number =>
  roundToCents(
    order.partialPayment?.status ? order.partialPayment.online.amount : amountAfterWallet(order),
  );
