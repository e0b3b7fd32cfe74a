import type { SavedAddress } from './user-address';

declare global {
  interface BusTopics {
    /** The staff ask for a customer's addresses. */
    'user-details:getUserAddresses': [uid: string];
    'user-details:publishUserAddresses': [addresses: SavedAddress[]];
  }
}
