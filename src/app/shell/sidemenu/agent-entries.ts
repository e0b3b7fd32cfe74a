import { bicycleOutline, cubeOutline, personOutline } from 'ionicons/icons';
import type { MenuGroup } from './menu-entry';
import type { SidemenuPage } from './sidemenu.page';

/** What delivery agents find in the menu. */
export const agentEntries = (menu: SidemenuPage): MenuGroup[] => [
  [
    { label: 'SIDEMENU.orders', icon: bicycleOutline, route: 'tabs/tabs/delivery-orders' },
    {
      label: 'SIDEMENU.pickup_orders',
      icon: cubeOutline,
      route: 'pickup-orders',
      when: menu.pickDropActive(),
    },
    { label: 'SIDEMENU.profile', icon: personOutline, route: 'profile' },
  ],
];
