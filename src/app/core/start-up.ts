import { type Type } from '@angular/core';
import { AuthService } from '../account/auth.service';
import { UserService } from '../account/user.service';
import { AddressBookService } from '../addresses/address-book.service';
import { CategoriesService } from '../catalogue/categories.service';
import { ProductListsService } from '../catalogue/product-lists.service';
import { ProductOptionsService } from '../catalogue/product-options.service';
import { ProductService } from '../catalogue/product.service';
import { DeliverySettingsService } from '../delivery/delivery-settings.service';
import { OrderService } from '../orders/order.service';
import { AdminSettingsService } from '../settings/admin-settings.service';
import { LanguageService } from '../settings/language.service';

interface Starting {
  initializeSubscriptions(): void;
}

/** The services that answer topics, in the order in which they start. One line each. */
export const services: Type<Starting>[] = [
  AuthService,
  ProductService,
  ProductListsService,
  CategoriesService,
  UserService,
  AddressBookService,
  AdminSettingsService,
  OrderService,
  DeliverySettingsService,
  ProductOptionsService,
  LanguageService,
];
