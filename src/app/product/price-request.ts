import type { DateLike } from '../core/language/dates';

/** A customer's request to see the store's prices, `priceRequests/{uid}`. */
export interface PriceRequest {
  /** The customer's id. */
  id: string;
  createdOn: DateLike;
  /** Whether the customer sees prices. */
  active: boolean;
  userName: string;
  userPhone: string;
}
