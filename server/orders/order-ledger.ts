// The store's own book on each order: what was really taken for it. Clients neither read nor write it.
import type { Ledger } from '../ledger.ts';
import type { Order } from '../records.ts';
import type { ReservedStock } from './stock.ts';

export interface Slot {
  /** The day's text, as slots are filed. */
  day: string;
  start: string;
  end: string;
}

export interface Rewards {
  /** For its customer. */
  cashback: number;
  /** For the one who has invited them. */
  invitation: number;
}

/** On which an order earns: those of the moment when it was delivered and paid. */
export interface RewardTerms {
  /** For orders from an amount on, the best first. */
  cashbacks: { from: number; amount: number }[];
  /** Who has invited its customer, and their part of the order. */
  inviter?: { uid: string; part: number };
}

export interface OrderLedger extends Ledger {
  /** The last payment through a gateway, with its name there. */
  mode?: string;
  ref?: string;
  stock?: ReservedStock[];
  slot?: Slot | null;
  coupon?: string;
  /** The number of its invoice. */
  invoice?: number;
  /** What follows once from an order that is paid for. */
  isBinding?: boolean;
  /** What it has earned when that was booked last, and how often that was. */
  earned?: Rewards & { times: number };
  terms?: RewardTerms;
  /** What was asked for when it was placed, so that the same request is known when it comes again. */
  request?: string;
  /** Somebody has begun to work on it. */
  isTouched?: boolean;
  /** The staff made the order, and its price. */
  byStaff?: boolean;
  /** The agents who may still take it. */
  offeredTo?: string[];
  /** Those who have had a notice of it: it can be taken and given back again and again. */
  toldOf?: string[];
  /** The order of a subscription whose cash has paid for this day of it. */
  paidWith?: string;
  /** What has moved on with the days of its subscriptions, each of which is an order of its own. */
  onDays?: number;
  /** What the customer has had of it when it was called off. */
  had?: number;
  /** What went back when it was returned, and what the customer was to pay for it from then on. */
  returned?: number;
  agreed?: number;
  /** What its customer would have paid for the delivery without a membership. */
  savedDelivery?: number;
  /** What has begun with it: a membership may be lengthened by several orders. */
  membership?: { price: number; from: Date; endsAt: Date } | null;
}

export const orderLedgerPath = (order: string) => `ledger/${order}`;

/** A price is asked for; until the staff name one there is nothing to take or to prepare. */
export const isPriceRequest = ({ orderType, status }: Order): boolean =>
  orderType === 'quotation' && status === 'Pending';
