import type { Moment } from '../core/language/dates';

/** A customer's wish to see the store's prices, `priceRequests/{uid}`. */
export interface PriceRequest {
  /** The customer's. */
  id: string;
  createdOn: Moment;
  /** The store has accepted it. */
  active: boolean;
  userName: string;
  userPhone: string;
}
