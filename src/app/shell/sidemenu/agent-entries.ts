import { bicycleOutline, cubeOutline, personOutline } from 'ionicons/icons';
import type { MenuFacts, MenuGroup } from './menu-entry';

/** What delivery agents find in the menu. */
export const agentEntries = (facts: MenuFacts): MenuGroup[] => [
  [
    { label: 'SIDEMENU.orders', icon: bicycleOutline, route: 'tabs/tabs/delivery-orders' },
    {
      label: 'SIDEMENU.pickup_orders',
      icon: cubeOutline,
      route: 'pickup-orders',
      // Parcels on their way must be brought, also when the store takes no new ones.
      when: facts.environment.pickDrop,
    },
    { label: 'SIDEMENU.profile', icon: personOutline, route: 'profile' },
  ],
];
