import { bicycleOutline, cubeOutline, personOutline } from 'ionicons/icons';
import type { MenuFacts, MenuGroup } from './menu-entry';

/** Returns the side menu of delivery agents. */
export const agentEntries = (facts: MenuFacts): MenuGroup[] => [
  [
    { label: 'SIDEMENU.orders', icon: bicycleOutline, route: 'tabs/tabs/delivery-orders' },
    {
      label: 'SIDEMENU.pickup_orders',
      icon: cubeOutline,
      route: 'pickup-orders',
      when: facts.environment.pickDrop || facts.has.parcels,
    },
    { label: 'SIDEMENU.profile', icon: personOutline, route: 'profile' },
  ],
];
