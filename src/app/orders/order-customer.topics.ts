import type { UserAddress } from '../addresses/user-address';

declare global {
  interface BusTopics {
    /** Saves it as the customer's default address. */
    'user:saveUserAddressToCreateOrder': [uid: string, address: UserAddress];
    'user:saveUserAddressToCreateOrderSuccess': [];
    'user:saveUserAddressToCreateOrderFailure': [];
  }
}
