import type { Moment } from '../core/dates';

/** A customer's saved address, `users/{uid}/addresses/{id}`. */
export interface UserAddress {
  /** Missing only while it is new. */
  id?: string;
  /** Who receives the goods. */
  name: string;
  address: string;
  city: string;
  state: string;
  stateCode: string;
  pincode: string;
  phoneNo: string;
  /** Empty when none was chosen. */
  country: string;
  /** Saved last; lists begin with the newest. */
  createdAt: Moment;
  /** Orders go there unless the customer chooses another. */
  defaultAddress: boolean;
  /** Known only when the phone's position gave the address. */
  lat: number | null;
  lng: number | null;
}

export type SavedAddress = UserAddress & { id: string };

/** What an address is for: "billing", or else where the goods go. */
export type AddressType = 'billing' | 'shipping';

/** Which checkout asks for an address; the order summary when neither is named. */
export interface AddressRequest {
  routeFromSubSummary?: boolean;
  routeFromQuotation?: boolean;
}

export function checkoutOf({ routeFromQuotation, routeFromSubSummary }: AddressRequest): string {
  if (routeFromSubSummary) return 'subscription-summary';
  return routeFromQuotation ? 'quotation-checkout' : 'order-summary';
}
