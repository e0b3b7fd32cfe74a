import type { AddressType, GeocodingReply, SavedAddress, UserAddress } from './user-address';

declare global {
  interface BusTopics {
    'user:saveNewAddress': [address: UserAddress, type?: AddressType];
    'user:newAddressSaved': [];
    'user:editSavedAddress': [address: SavedAddress, type?: AddressType];
    'user:addressEditSuccess': [];
    'user:deleteAddress': [address: SavedAddress];
    'user:deleteAddressSuccess': [];
    /** The list comes at once and after each change. */
    'user:getAllSavedAddresses': [];
    'user:publishAllSavedAddresses': [addresses: SavedAddress[]];
    'user:addressValueFromLatLng': [reply: GeocodingReply];
    'user:errorInGettingAddress': [];
  }

  interface StoredValues {
    /** Where the checkout sends the goods: the default address, or the one chosen last. */
    userDefaultAddress: SavedAddress | null;
    userBillingAddress: SavedAddress;
  }
}
