import { type Type } from '@angular/core';
import { AuthService } from './account/auth.service';
import { AddressBookService } from './addresses/address-book.service';
import { ChatService } from './chat/chat.service';
import { DeliveryService } from './delivery/delivery.service';
import { NearbyOrdersService } from './delivery/nearby-orders.service';
import { OrderListsService } from './orders/order-lists.service';
import { AdminSettingsService } from './settings/admin-settings.service';
import { WishlistService } from './storefront/wishlist.service';
import { VendorService } from './vendors/vendor.service';

interface Starting {
  initializeSubscriptions(): void;
}

/** The services that answer topics, in the order in which they start. One line each. */
export const services: Type<Starting>[] = [
  AuthService,
  ChatService,
  AddressBookService,
  OrderListsService,
  DeliveryService,
  NearbyOrdersService,
  AdminSettingsService,
  WishlistService,
  VendorService,
];
