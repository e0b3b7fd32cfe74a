// What a client hears when it asks what an order costs, or has sent one.
import type { Delivery } from './money.ts';
import type { StepProblem } from './order-steps.ts';

/** Why a coupon can't be used, as the app's labels name it. */
export type CouponProblem =
  | 'already_used'
  | 'expired'
  | 'not_for_these_products'
  | 'not_for_you'
  | 'too_small_order'
  | 'unknown'
  | 'used_up';

/** Why the store doesn't take an order as it is; the customer reads it in words, and can go on from there. */
export interface OrderProblem {
  reason:
    /** The shop is closed. */
    | 'closed'
    /** The store now takes orders in the other way: before they are paid, or with the payment. */
    | 'flow'
    /** It doesn't lie in the cart any more. */
    | 'cart'
    | 'goods'
    /** Its customer's region doesn't sell some of the goods. */
    | 'region'
    | 'price'
    /** The store has yet to let its customer see prices. */
    | 'hidden'
    | 'address'
    /** The way of delivery, or the window. */
    | 'delivery'
    | 'time'
    | 'least'
    | 'most'
    | 'coupon'
    /** The store has no way to pay for it. */
    | 'payment'
    /** An earlier try has arrived, and somebody works on it already. */
    | 'stands'
    /** The staff answer a request for a price, with which something else was done: `why` says what. */
    | 'changed';
  /** The store's own words, or the names of the goods. */
  text?: string;
  coupon?: CouponProblem;
  why?: StepProblem;
  /** The least or the most that can be ordered for. */
  amount?: number;
}

export interface PlaceOrderResult {
  status: 'success' | 'failed';
  orderDocId?: string;
  /** What it costs: the customer may have read a higher sum. */
  total?: number;
  /** Nothing when a payment is what failed. */
  problem?: OrderProblem;
}

/** An order as the store would write it now. */
export interface OrderPreview<Priced> {
  /** All of its record that says what it costs, with its goods and what is given away. */
  order: Priced;
  /** To the address, also where the customer fetches the goods. */
  delivery: Delivery;
  /** False when it has a coupon that allows no cash. */
  codAvailable: boolean;
  /** What it lacks to a gift; nothing when the store gives none. */
  missingToGift?: number;
  /** The first of what is wrong with it: the offer is for all the rest. */
  problem?: OrderProblem;
}
