import type { Moment } from '../core/language/dates';

/** A customer's request to see the store's prices, `priceRequests/{uid}`. */
export interface PriceRequest {
  /** The customer's id. */
  id: string;
  createdOn: Moment;
  /** Whether the customer sees prices. */
  active: boolean;
  userName: string;
  userPhone: string;
}
