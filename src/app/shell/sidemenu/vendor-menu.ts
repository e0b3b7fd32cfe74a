import {
  calendarOutline,
  callOutline,
  chatbubbleOutline,
  cubeOutline,
  personOutline,
  receiptOutline,
  settingsOutline,
  storefrontOutline,
} from 'ionicons/icons';
import type { MenuContext, MenuGroup } from './menu-entry';

/** Returns the side menu of vendors. */
export const createVendorMenu = (context: MenuContext): MenuGroup[] => [
  [
    { label: 'SIDEMENU.orders', icon: receiptOutline, route: 'tabs/tabs/vendor-orders' },
    { label: 'SIDEMENU.booking_orders', icon: calendarOutline, route: 'vendor-booking-orders' },
    { label: 'SIDEMENU.products', icon: cubeOutline, route: 'admin-products' },
    {
      label: 'SIDEMENU.chat',
      icon: chatbubbleOutline,
      route: 'tabs/tabs/chat-bot',
      isChat: true,
    },
    { label: 'SIDEMENU.settings', icon: settingsOutline, route: 'vendor-settings' },
    { label: 'SIDEMENU.shop', icon: storefrontOutline, route: 'tabs/tabs/shop-categories' },
  ],
  [
    { label: 'SIDEMENU.profile', icon: personOutline, route: 'profile' },
    {
      label: 'SIDEMENU.call',
      name: context.storeName,
      icon: callOutline,
      action: 'call',
      isVisible: Boolean(context.store.storePhone),
    },
  ],
];
